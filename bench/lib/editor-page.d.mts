/*
 * Types the editor page's opener, whose `search` is an optional query string.
 */
import type { Page } from "playwright-core";

export function openEditorPage(): Promise<{ open: (search?: string) => Promise<Page>; close: () => Promise<void> }>;
