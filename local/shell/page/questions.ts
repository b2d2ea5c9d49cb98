/** Questions for which Electron has native dialogs, put by the page itself. */
import type { Question } from "../wire";

/** Chosen files, in the order of their numbers, for the shell to look up their paths. */
const files: File[] = [];
Object.defineProperty(globalThis, Symbol.for("shell.files"), { value: files });

/** The number of the button, the text, or the numbers of the chosen files; undefined when the user went away. */
export function askUser(question: Question): Promise<unknown> {
  if (question.kind === "files") return askFiles(question);
  const { dialog, buttons } = createDialog(question.title);
  let field: HTMLInputElement | undefined;
  if (question.kind === "message") {
    dialog.append(paragraph(question.message), paragraph(question.detail));
  } else {
    field = document.createElement("input");
    field.value = question.value;
    field.setAttribute("aria-label", question.title);
    field.style.cssText =
      "width:100%;box-sizing:border-box;font:inherit;padding:6px 8px;margin-top:12px;border:1px solid #c8cfda;border-radius:6px";
    field.onkeydown = (event) => {
      if (event.key === "Enter" && !event.isComposing) buttons.querySelector("button")?.click();
    };
    dialog.append(field);
    if (question.problem) dialog.append(paragraph(question.problem, "alert"));
  }
  const labels = question.kind === "message" ? question.buttons : [question.button, "Cancel"];
  return new Promise((done) => {
    labels.forEach((label, index) => {
      const button = document.createElement("button");
      button.textContent = label;
      button.style.cssText =
        "font:inherit;font-weight:600;padding:6px 14px;border:1px solid #c8cfda;border-radius:6px;background:#fff;cursor:pointer";
      button.autofocus = question.kind === "message" && index === question.defaultId;
      button.onclick = () => {
        if (question.kind === "message") done(index);
        else done(index === 0 ? field?.value : undefined);
        dialog.close();
      };
      buttons.append(button);
    });
    dialog.append(buttons);
    dialog.onclose = () => {
      dialog.remove();
      done(undefined);
    };
    dialog.showModal();
  });
}

async function askFiles(question: Question & { kind: "files" }): Promise<number[] | undefined> {
  // A browser opens its file picker only just after a click or key.
  if (!navigator.userActivation.isActive) {
    const title = question.folders ? "Choose a folder" : "Choose files";
    const choice = { kind: "message" as const, title, message: "", detail: "", buttons: ["Choose…", "Cancel"] };
    if ((await askUser({ ...choice, defaultId: 0 })) !== 0) return undefined;
  }
  const input = document.createElement("input");
  input.type = "file";
  input.multiple = question.multiple;
  input.accept = question.accept;
  input.webkitdirectory = question.folders;
  // Outside the page it may be gone before the user has found their files, and nobody would hear of the choice.
  input.hidden = true;
  document.body.append(input);
  const chosen = await new Promise<FileList | null>((done) => {
    input.oncancel = () => done(null);
    input.onchange = () => done(input.files);
    input.click();
  });
  input.remove();
  return chosen ? Array.from(chosen, (file) => files.push(file) - 1) : undefined;
}

function createDialog(title: string) {
  const dialog = document.createElement("dialog");
  dialog.style.cssText =
    "margin:auto;border:1px solid #c8cfda;border-radius:10px;padding:20px;width:min(34rem,90vw);box-sizing:border-box;font:14px/20px system-ui";
  const heading = document.createElement("strong");
  heading.textContent = title;
  const buttons = document.createElement("div");
  buttons.style.cssText = "display:flex;gap:8px;justify-content:flex-end;margin-top:16px";
  dialog.append(heading);
  document.body.append(dialog);
  return { dialog, buttons };
}

function paragraph(text: string, role = ""): HTMLElement {
  const element = document.createElement("p");
  element.textContent = text;
  if (role) element.role = role;
  element.style.cssText = "margin:8px 0 0;white-space:pre-line";
  return element;
}
