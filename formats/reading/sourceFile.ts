import { getFileName } from '../../common/fileName.ts';
import { createReadFailure } from './readFailure.ts';

/** A file for a reader: decoded, and without a byte-order mark. */
export interface SourceFile {
  /** The same for the same file, by whichever reference it was opened. */
  readonly path: string;
  /** The name without folders: "orders.schema.json". */
  readonly name: string;
  /** In bytes. */
  readonly size: number;
  /** Its line ends are the same on every system, since texts with several lines become part of a model. */
  readonly readText: () => Promise<string>;
  /** The text in pieces of about a megabyte that end anywhere, for files too large to hold. */
  readonly readPieces: () => AsyncIterable<string>;
  /** The encoding that was guessed while the file was read. Nothing if it says one, or needs none. */
  readonly getGuessedEncoding?: () => string | undefined;
  /**
   * Opens a file that this one refers to by a relative path. Fails with a read failure if it is missing, or on the web.
   */
  readonly open: (reference: string) => Promise<SourceFile>;
}

/** The lines of a file without their ends, many at a time: waiting for each would take longer than parsing it. */
export async function* readLines(file: SourceFile): AsyncGenerator<readonly string[]> {
  let rest = '';
  for await (const piece of file.readPieces()) {
    const end = piece.lastIndexOf('\n');
    if (end === -1) {
      rest += piece;
      continue;
    }
    const lines = (rest + piece.slice(0, end)).split('\n');
    rest = piece.slice(end + 1);
    yield lines.map(withoutReturn);
  }
  if (rest) yield [withoutReturn(rest)];
}

const withoutReturn = (line: string): string => (line.endsWith('\r') ? line.slice(0, -1) : line);

/** "orders.schema" of "orders.schema.json". */
export const getNameWithoutExtension = (name: string): string => name.replace(/(?<=.)\.[^.]*$/, '');

/** A text as a file. It can open the `others`, by their paths. */
export const createTextFile = (
  path: string,
  text: string,
  others: Readonly<Record<string, string>> = {},
): SourceFile => ({
  path,
  name: getFileName(path),
  size: text.length,
  readText: async () => text.replaceAll('\r\n', '\n'),
  readPieces: async function* () {
    yield text;
  },
  open: async (reference) => {
    const all = { ...others, [path]: text };
    const named = decodeURI(new URL(reference, `file:///${path}`).pathname).slice(1);
    const found = Object.hasOwn(all, named) ? all[named] : undefined;
    if (found === undefined) throw createReadFailure(`File ${named} does not exist.`);
    return createTextFile(named, found, all);
  },
});
