/*
 * Types the page openers: `open` gives a new tab each time, `close` ends browser and server.
 */
import type { Page } from "playwright-core";

type BenchPage = { open: (search?: string) => Promise<Page>; close: () => Promise<void> };

export function openEditorPage(): Promise<BenchPage>;
export function openBenchPage(name: string): Promise<BenchPage>;
