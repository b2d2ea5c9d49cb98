const SIGNS = "€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ";

/** Text with one byte for each character, as older Windows programs write it. */
export function decodeWindowsText(bytes: Uint8Array): string {
  // Node's own decoder leaves out the signs that Windows put in the place of control characters.
  const text = new TextDecoder("windows-1252").decode(bytes);
  return text.replace(/[\x80-\x9f]/g, (sign) => SIGNS[sign.charCodeAt(0) - 0x80] ?? sign);
}
