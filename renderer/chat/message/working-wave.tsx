import "../thread/thread.css";

/** Work in progress: a light that runs from left to right. */
export const WorkingWave = () => (
  <span aria-hidden="true" className="working-wave">
    <i />
    <i />
    <i />
    <i />
    <i />
  </span>
);
