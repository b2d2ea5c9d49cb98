/** Whether a file is a picture that can be shown, asked before it takes the place of somebody's photo. */

/** A damaged one would be stored all the same, and the old photo be gone. */
export const isPicture = (file: File): Promise<boolean> =>
  createImageBitmap(file).then(
    (picture) => {
      picture.close();
      return true;
    },
    () => false,
  );
