/**
 * Lets a visitor choose or drop files and posts each to the page's own address, with a row that
 * shows its progress. Both ways in lead to add, which chains every file to the promise in sending,
 * so that one upload runs at a time. The count in left covers files that wait or are under way,
 * and while it is above 0 the browser asks before leaving the page.
 */
const zone = document.querySelector(".zone");
const input = zone.querySelector("input");
const list = document.querySelector(".sent");
let sending = Promise.resolve();
let left = 0;

input.addEventListener("change", () => {
  add(input.files);
  // The same file can be chosen again, after a failure.
  input.value = "";
});
for (const name of ["dragenter", "dragover", "dragleave", "drop"]) {
  // A file dropped beside the zone would otherwise replace the page.
  document.addEventListener(name, (event) => event.preventDefault());
  zone.addEventListener(name, () => zone.classList.toggle("over", name === "dragenter" || name === "dragover"));
}
zone.addEventListener("drop", (event) => add(event.dataTransfer.files));
window.addEventListener("beforeunload", (event) => {
  if (left > 0) event.preventDefault();
});

/** One file after the other, so that the first are safe when the connection breaks. */
function add(files) {
  for (const file of files) {
    const row = document.createElement("li");
    row.innerHTML = "<b></b><span>Waiting</span><progress value='0'></progress>";
    row.querySelector("b").textContent = file.name;
    list.append(row);
    list.hidden = false;
    left++;
    // send resolves after a failure too, so a failed file doesn't hold up those behind it.
    sending = sending.then(() => send(file, row)).finally(() => left--);
  }
}

function send(file, row) {
  const [status, progress] = [row.querySelector("span"), row.querySelector("progress")];
  const request = new XMLHttpRequest();
  return new Promise((done) => {
    const end = (text, state) => {
      status.textContent = text;
      row.className = state;
      progress.remove();
      done();
    };
    request.upload.onprogress = ({ loaded, total }) => {
      progress.value = loaded / total;
      status.textContent = `${Math.floor((loaded / total) * 100)}%`;
    };
    // load fires for refusals as well, so the status decides; error means that no answer came.
    request.onload = () => (request.status === 200 ? end("Sent", "done") : end(reasonOf(request), "failed"));
    request.onerror = () => end("The connection broke off. Please send this file again.", "failed");
    request.open("POST", `${location.pathname}?name=${encodeURIComponent(file.name)}`);
    request.send(file);
  });
}

/**
 * An answer that isn't JSON, such as a proxy's page, gets the general sentence.
 */
function reasonOf(request) {
  try {
    return JSON.parse(request.responseText).error;
  } catch {
    return "This file could not be sent. Please try again.";
  }
}
