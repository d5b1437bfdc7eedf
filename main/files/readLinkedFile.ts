import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isAddress } from '../../common/address.ts';
import type { LinkedContent } from '../../common/channels/links.ts';
import { getText } from '../../config/texts/getText.ts';
import { createDecoder } from '../../formats/importing/decodeText.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import type { HttpClient } from '../http/httpClient.ts';
import { isResponseError } from '../http/responses.ts';

/** The largest file, in bytes. Longer texts don't fit into a string. */
const sizeLimit = 500 << 20;
/** The limit for downloads, in bytes. It is lower, because a small compressed answer can unpack to any size. */
const webSizeLimit = 128 << 20;
const timeout = 60_000;

/**
 * Reads the text of a file or a web address that a model refers to. The model may come from a stranger, so size and
 * time are limited.
 */
export const readLinkedFile = async (path: string, loadHttp: () => Promise<HttpClient>): Promise<LinkedContent> => {
  try {
    if (isAddress(path)) return await readAddress(path, await loadHttp());

    // Devices and pipes never end, and the kernel's virtual files have no size.
    const facts = await stat(path);
    if (!facts.isFile()) throw new Error(getText('LINKED_FILE___IS_NO_FILE'));
    return facts.size === 0 ? '' : await readAll(createReadStream(path, { highWaterMark: 1 << 20 }), sizeLimit);
  } catch (error) {
    const { code, status, message } = error as NodeJS.ErrnoException & { readonly status?: number };
    const isMissing = code === 'ENOENT' || code === 'ENOTDIR' || status === 404;
    const reason = isMissing ? getText('MODAL_WINDOW___THERE_IS_NO_FILE') : message.replace(/\n.*/s, '');
    throw createReadFailure(reason, { status });
  }
};

const readAddress = async (address: string, http: HttpClient): Promise<LinkedContent> => {
  try {
    const { body } = await http.open(address, { timeout, redirect: 'manual' });
    return await readAll(body ?? [], webSizeLimit);
  } catch (error) {
    const location = isResponseError(error) && error.status < 400 && error.headers['location'];
    const movedTo = (location && URL.parse(location, address)?.href) || '';
    // A redirect to anything but a web address would be read as a path on this computer.
    if (isAddress(movedTo)) return { movedTo };
    throw error;
  }
};

const readAll = async (pieces: AsyncIterable<Uint8Array> | Iterable<Uint8Array>, limit: number): Promise<string> => {
  const decode = createDecoder();
  let text = '';
  let size = 0;
  for await (const bytes of pieces) {
    size += bytes.length;
    if (size > limit) throw new Error(getText('IMPORT___FILE_IS_TOO_LARGE'));
    text += decode(bytes, false);
  }
  return text + decode(new Uint8Array(), true);
};
