const zone = document.querySelector(".zone");
const input = zone.querySelector("input");
const list = document.querySelector(".sent");
let sending = Promise.resolve();
let left = 0;
const ASK_ABOVE_BYTES = 50e6;

input.addEventListener("change", () => {
  add(input.files);
  // The same file can be chosen again, after a failure.
  input.value = "";
});
for (const name of ["dragenter", "dragover", "dragleave", "drop"]) {
  // The whole page takes files: one dropped beside the zone would otherwise replace it.
  document.addEventListener(name, (event) => {
    event.preventDefault();
    zone.classList.toggle("over", name === "dragenter" || name === "dragover");
  });
}
document.addEventListener("drop", async ({ dataTransfer }) => {
  // Taken at once: after the event nothing can be read from it any more.
  const [files, dropped] = [[...dataTransfer.files], [...dataTransfer.items].map((item) => item.webkitGetAsEntry())];
  if (!dropped.some((entry) => entry?.isDirectory)) return add(files);
  for (const entry of dropped) await addAll(entry);
});
window.addEventListener("beforeunload", (event) => {
  if (left > 0) event.preventDefault();
});

/** People have their photos in folders, and drop these. */
async function addAll(entry) {
  if (!entry || /^(\.|~\$|__MACOSX$|thumbs\.db$|desktop\.ini$)/i.test(entry.name)) return;
  try {
    if (entry.isFile) return add([await new Promise((done, fail) => entry.file(done, fail))]);
    const reader = entry.createReader();
    for (;;) {
      const inside = await new Promise((done, fail) => reader.readEntries(done, fail));
      if (inside.length === 0) return;
      for (const each of inside) await addAll(each);
    }
  } catch {
    addRow(entry.name, "This could not be read. Please choose its files instead.").className = "failed";
  }
}

function addRow(name, status) {
  const row = document.createElement("li");
  row.innerHTML = "<b></b><span></span>";
  row.querySelector("b").textContent = name;
  row.querySelector("span").textContent = status;
  list.append(row);
  list.hidden = false;
  return row;
}

/** One file after the other, so that the first are safe when the connection breaks. */
function add(files) {
  for (const file of files) {
    const row = addRow(file.name, "Waiting");
    row.append(Object.assign(document.createElement("progress"), { value: 0 }));
    left++;
    sending = sending.then(() => send(file, row)).finally(() => left--);
  }
}

async function send(file, row) {
  const [status, progress] = [row.querySelector("span"), row.querySelector("progress")];
  const end = (text, state) => {
    status.textContent = text;
    row.className = state;
    progress.remove();
  };
  const address = `${location.pathname}?name=${encodeURIComponent(file.name)}`;
  if (file.size > ASK_ABOVE_BYTES) {
    // No browser hears of a refusal before it has sent the whole file, which may take an hour.
    const refusal = await fetch(`${address}&size=${file.size}`, { method: "POST" })
      .then(async (answer) => !answer.ok && reasonOf(await answer.text()))
      // The files behind this one wait for it, so it is sent all the same.
      .catch(() => false);
    if (refusal) return end(refusal, "failed");
  }
  const request = new XMLHttpRequest();
  await new Promise((done) => {
    request.upload.onprogress = ({ loaded, total }) => {
      progress.value = loaded / total;
      status.textContent = `${Math.floor((loaded / total) * 100)}%`;
    };
    request.onloadend = done;
    request.open("POST", address);
    request.send(file);
  });
  if (request.status === 200) end("Sent", "done");
  else if (request.status === 0) end("The connection broke off. Please send this file again.", "failed");
  else end(reasonOf(request.responseText), "failed");
}

function reasonOf(answer) {
  try {
    return JSON.parse(answer).error;
  } catch {
    return "This file could not be sent. Please try again.";
  }
}
