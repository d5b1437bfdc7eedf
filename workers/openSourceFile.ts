/*
 * Gives readers access to a local file as whole text or in pieces, with the encoding guessed while
 * decoding. A path is resolved and checked before anything is read, and failures of the file
 * system become readable messages. Files can open others by reference, which leads through the
 * same checks again.
 */
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { withoutEscapes } from '../common/withoutEscapes.ts';
import { getText } from '../config/texts/getText.ts';
import { createDecoder } from '../formats/importing/decodeText.ts';
import { createReadFailure } from '../formats/reading/readFailure.ts';
import type { SourceFile } from '../formats/reading/sourceFile.ts';
import { findRealPath } from './findRealPath.ts';

/** Opens a file of this computer for a reader. */
export const openSourceFile = async (given: string): Promise<SourceFile> => {
  const explain = (error: unknown): never => {
    throw explainFailure(given, (error as NodeJS.ErrnoException).code);
  };
  const path = await findRealPath(given).catch(explain);
  const facts = await stat(path).catch(explain);
  // A file from elsewhere may refer to a device or a pipe, which never ends.
  if (!facts.isFile()) throw explainFailure(given);

  // Stays undefined until a decoder reports its guess, so ask for the encoding after reading.
  let guessed: string | undefined;
  const onGuess = (encoding: string) => void (guessed = encoding);
  return {
    path,
    name: basename(given),
    size: facts.size,
    getGuessedEncoding: () => guessed,
    readText: () => readWhole(path, onGuess).catch(explain),
    readPieces: async function* () {
      // A decoder keeps state between pieces, so each reading needs its own.
      const decode = createDecoder(onGuess);
      try {
        for await (const bytes of createReadStream(path, { highWaterMark: 1 << 20 })) yield decode(bytes, false);
      } catch (error) {
        explain(error);
      }
      // The empty last piece tells the decoder that the text is over, so that it can give out what
      // it held back.
      yield decode(new Uint8Array(), true);
    },
    // References are relative to the folder of the resolved path, so next to a link's target and
    // not next to the link.
    open: async (reference) => openSourceFile(resolve(dirname(path), toPath(reference))),
  };
};

/**
 * Windows line ends are replaced here but not in `readPieces`, where a pair could be split between
 * two pieces.
 */
const readWhole = async (path: string, onGuess: (encoding: string) => void): Promise<string> =>
  createDecoder(onGuess)(await readFile(path), true).replaceAll('\r\n', '\n');

/** References to the web or to other computers are refused, so that no file can cause a connection. */
const toPath = (reference: string): string => {
  const path = reference.startsWith('file:///') ? fileURLToPath(reference) : withoutEscapes(reference);
  if (!/^([a-z][\w+.-]+:|[/\\]{2})/i.test(path)) return path;

  throw createReadFailure(getText('IMPORT___FILE_IS_ON_THE_WEB', { address: reference }));
};

const explainFailure = (path: string, code?: string): Error => {
  const title = getText('MODAL_WINDOW___ERROR_OPENING_FILE');
  if (code === 'ENOENT') {
    const words = [getText('MODAL_WINDOW___FILE'), path, getText('MODAL_WINDOW___DOES_NOT_EXIST')];
    return createReadFailure(words.join(''), { title });
  }
  return code === 'ERR_STRING_TOO_LONG' || code === 'ERR_FS_FILE_TOO_LARGE'
    ? createReadFailure(getText('IMPORT___FILE_IS_TOO_LARGE'), { title })
    : createReadFailure(getText('IMPORT___FILE_IS_UNREADABLE', { path }), { title });
};
