/**
 * The system calls that a jailed program is refused on Linux. Checks of a path hold only for a moment: a program that
 * swaps a folder for a link just then would lead the desktop process out of the workspace, to write, read or delete
 * there. So nothing in the jail can make a link, nor a named pipe, at which whoever opens it would wait for ever. And
 * the kernel's keyring, with the keys of the user's session, belongs to no folder that could be kept from a program.
 */

/**
 * By the processor's code for itself and its numbers for symlink, symlinkat, mknod, mknodat, mount, fsopen,
 * io_uring_setup, add_key, request_key and keyctl.
 */
const PROCESSORS: Partial<Record<NodeJS.Architecture, { code: number; refused: number[] }>> = {
  x64: { code: 0xc000003e, refused: [88, 266, 133, 259, 165, 430, 425, 248, 249, 250] },
  arm64: { code: 0xc00000b7, refused: [36, 33, 40, 430, 425, 217, 218, 219] },
};

const [LOAD, IF_EQUAL, IF_AT_LEAST, ANSWER] = [0x20, 0x15, 0x35, 0x06];
const [NUMBER_AT, PROCESSOR_AT] = [0, 4];
const ALLOW = 0x7fff0000;
const NOT_PERMITTED = 0x00050001;
/** Above it, an x64 processor knows every call a second time. */
const SECOND_NUMBERS = 0x40000000;

/** In the form that the kernel reads; nothing for a processor that is not known here. */
export function callFilter(processor = process.arch): Buffer | undefined {
  const known = PROCESSORS[processor];
  if (!known) return undefined;
  const refusals = [[IF_AT_LEAST, SECOND_NUMBERS], ...known.refused.map((number) => [IF_EQUAL, number])] as [
    code: number,
    value: number,
  ][];
  return Buffer.concat([
    instruction(LOAD, PROCESSOR_AT),
    // Programs for another processor number their calls otherwise.
    instruction(IF_EQUAL, known.code, 1),
    instruction(ANSWER, NOT_PERMITTED),
    instruction(LOAD, NUMBER_AT),
    ...refusals.map(([code, value], place) => instruction(code, value, refusals.length - place)),
    instruction(ANSWER, ALLOW),
    instruction(ANSWER, NOT_PERMITTED),
  ]);
}

/** `skip` is how many instructions are passed over when the comparison holds. */
function instruction(code: number, value: number, skip = 0): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeUInt16LE(code, 0);
  bytes.writeUInt8(skip, 2);
  bytes.writeUInt32LE(value, 4);
  return bytes;
}
