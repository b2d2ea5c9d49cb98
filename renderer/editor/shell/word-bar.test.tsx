// @vitest-environment happy-dom

import { act, render, screen } from "@testing-library/react";
import { Editor } from "@tiptap/core";
import { expect, test, vi } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { WordBar } from "./word-bar";

test("while somebody writes in a field of a block, the bar changes nothing elsewhere in the paper", async () => {
  vi.stubGlobal("api", { app: { platform: "linux" } });
  const element = document.body.appendChild(document.createElement("div"));
  const editor = new Editor({ element, extensions: documentExtensions(), content: "<p>Motion</p>" });
  // The input stands for a block's field: its focusin bubbles up to the editor's element, but with
  // the input as target.
  const field = editor.view.dom.appendChild(document.createElement("input"));
  render(<WordBar editor={editor} />);
  // The button has no disabled attribute of its own while a field is in use; it is off through the
  // fieldset around it, which is what the selector looks for.
  const isOff = () => screen.getByRole("button", { name: /Bold/ }).matches("fieldset:disabled *");
  expect(isOff()).toBe(false);
  act(() => field.focus());
  expect(isOff()).toBe(true);
  act(() => editor.view.dom.focus());
  expect(isOff()).toBe(false);
  editor.destroy();
});
