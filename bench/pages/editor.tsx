/** The editor with a paper of its own, and `?plain` a bare one with the same text. Nobody else writes in it. */
import { Editor, type JSONContent } from "@tiptap/core";
import { createRoot } from "react-dom/client";
import { DocumentEditor } from "../../renderer/editor/shell/document-editor";
import type { CourtPageStyle } from "../../shared/editor/court-page";
import { documentExtensions } from "../../shared/editor/schema";
import "./chat.css";

// The bar names the keys of the computer.
Object.assign(globalThis, { api: { app: { platform: "linux" } } });

const isPlain = location.search.includes("plain");
const root = document.getElementById("root") as HTMLElement;
const react = createRoot(root);

globalThis.paper = {
  keyTimes: [],
  pages: 0,
  open(content, page) {
    this.pages = 0;
    return new Promise((done) => {
      const onReady = (editor: Editor) => {
        this.editor = editor;
        done();
      };
      if (isPlain) {
        const element = document.createElement("div");
        element.style.cssText = "width: 816px; height: 100vh; overflow: auto; margin: auto";
        root.replaceChildren(element);
        const doc = content as JSONContent;
        const editor = new Editor({ element, extensions: documentExtensions(), content: doc });
        return onReady(editor);
      }
      const sync = { extension: null, isLoading: false, initialContent: content as JSONContent };
      react.render(
        <DocumentEditor
          key={Math.random()}
          sync={sync}
          page={page as CourtPageStyle}
          onEditorReady={onReady}
          onPages={(pages) => {
            this.pages = pages;
          }}
        />,
      );
    });
  },
  insertPage(text) {
    const start = performance.now();
    this.editor?.commands.insertContent([{ type: "paragraph", content: [{ type: "text", text }] }]);
    return new Promise((done) => {
      let [last, before] = [start, ""];
      const look = () => {
        const places = [...document.querySelectorAll(".tde-page-gap")].map((gap) => gap.getBoundingClientRect().top);
        const now = performance.now();
        if (places.join() !== before) last = now;
        before = places.join();
        if (now - last > 500) done(last - start);
        else requestAnimationFrame(look);
      };
      look();
    });
  },
  async firstWords() {
    await document.fonts.ready;
    // A few plans follow each other until two agree.
    for (let [before, still] = ["", 0]; still < 10; ) {
      await new Promise(requestAnimationFrame);
      const now = [...document.querySelectorAll(".tde-page-gap")].map((gap) => gap.getBoundingClientRect().top).join();
      still = now === before && now ? still + 1 : 0;
      before = now;
    }
    const text = document.querySelector(".tde-editor .ProseMirror");
    if (!text) return [];
    const gaps = [...text.querySelectorAll(".tde-page-gap:not(tr)")].slice(0, -1);
    return gaps.map((gap) => {
      const range = document.createRange();
      range.setStartAfter(gap);
      range.setEnd(text, text.childNodes.length);
      const words = range.cloneContents();
      // The buttons beside a form are no words of the paper.
      for (const tools of words.querySelectorAll(".tde-form-tools")) tools.remove();
      for (const field of words.querySelectorAll("input")) field.replaceWith(field.value);
      return words.textContent?.slice(0, 200) ?? "";
    });
  },
};

document.addEventListener("keydown", (event) => {
  const start = event.timeStamp;
  // The second frame begins when the first one has been painted.
  requestAnimationFrame(() => requestAnimationFrame(() => globalThis.paper.keyTimes.push(performance.now() - start)));
});
