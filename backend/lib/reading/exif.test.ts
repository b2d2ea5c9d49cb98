/*
 * Checks what is read from a small photo head, and that unreadable bytes give an empty list
 * instead of an error.
 */
import { expect, test } from "vitest";
import { readPhotoFacts } from "./exif";

/** The head of a photo as a camera writes it. */
const HEAD =
  "/9j/4AAQSkZJRgABAQAAAQABAAD/4QDORXhpZgAATU0AKgAAAAgAAwEQAAIAAAAHAAAAModpAAQAAAABAAAAOoglAAQAAAABAAAAYAAAAABFT1MgUjUAAAABkAMAAgAAABQAAABMAAAAADIwMjc6MDE6MDUgMTA6MjA6MzAAAAQAAQACAAAAAk4AAAAAAgAFAAAAAwAAAJYAAwACAAAAAlcAAAAABAAFAAAAAwAAAK4AAAAAAAAAGwAAAAEAAAA5AAAAAQAAAAAAAAABAAAAUgAAAAEAAAAbAAAAAQAAACQAAAAB/9k=";
const bytes = Uint8Array.from(atob(HEAD), (character) => character.charCodeAt(0));

test("a photo tells when, with what and where it was taken", () => {
  // The facts keep the order of the labels, with the place last.
  expect(readPhotoFacts(bytes.buffer)).toEqual([
    { label: "Taken", value: "2027-01-05 10:20:30" },
    { label: "Camera", value: "EOS R5" },
    { label: "Place", value: "27.950000, -82.460000" },
  ]);
});

test("a cut photo and other files tell nothing", () => {
  // `slice` copies, so `buffer` holds just these 60 bytes, not the whole photo.
  expect(readPhotoFacts(bytes.slice(0, 60).buffer)).toEqual([]);
  expect(readPhotoFacts(new TextEncoder().encode("%PDF-1.7").buffer as ArrayBuffer)).toEqual([]);
});
