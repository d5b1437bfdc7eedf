import { isAddress } from '../../common/address.ts';
import { getText } from '../../config/texts/getText.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import { findHost } from '../../modelling/external/links.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import { readLinkedText } from '../lifecycle/linked/linkedFiles.ts';
import type { Thunk } from '../store/store.ts';

/** A server can make up new addresses for ever, each of them large or slow, and nobody may be there to cancel. */
const mostFurtherFiles = 1000;
const mostRemoteCharacters = 500 << 20;
const longestRemoteWait = 5 * 60_000;

/**
 * Reads the files of one run, these and all that they name, and comes to an end whatever they say. Each is read once:
 * schemas that belong together name the same ones over and over. A command reports what it has read.
 */
export const createTextReader = (
  filePaths: readonly string[],
  run: LongRun,
): Thunk<(path: string) => Promise<string>> =>
  function createTextReaderAction(dispatch, _getState, { host: { unattended } }) {
    const given = new Set(filePaths);
    const texts = new Map<string, Promise<string>>();
    const declined = new Set<string>();
    const spent = { furtherFiles: 0, characters: 0, time: 0 };
    let hasRefused = false;

    const mayRead = (path: string): boolean =>
      (given.has(path) || spent.furtherFiles < mostFurtherFiles) &&
      (!findHost(path) || (spent.characters < mostRemoteCharacters && spent.time < longestRemoteWait));

    const read = async (path: string): Promise<string> => {
      const shown = withoutSecrets(path);
      run.report({ message: shown });
      if (!given.has(path)) spent.furtherFiles += 1;
      const start = Date.now();
      try {
        const text = await dispatch(readLinkedText(path, declined));
        if (findHost(path)) spent.characters += text.length;
        unattended?.report(getText('LINKED_FILE___READ', { path: shown }));
        return text;
      } catch (error) {
        const reason = (error as Error).message.replaceAll(path, shown);
        const isMissing = reason === getText('MODAL_WINDOW___THERE_IS_NO_FILE');
        unattended?.report(getText(`LINKED_FILE___NOT_${isMissing ? 'FOUND' : 'READ'}`, { path: shown, reason }));
        throw error;
      } finally {
        // Only commands have a limit: a person sees what takes long, and may take long to answer a question.
        if (unattended && findHost(path)) spent.time += Date.now() - start;
      }
    };

    const refuse = async (): Promise<string> => {
      const reason = getText('LINKED_FILE___TOO_MUCH');
      if (!hasRefused) unattended?.warn(reason);
      hasRefused = true;
      throw createReadFailure(reason);
    };

    return (path) => {
      run.signal.throwIfAborted();
      const text = texts.get(path) ?? (mayRead(path) ? read(path) : refuse());
      texts.set(path, text);
      return text;
    };
  };

/** What a command prints ends up in logs, and a signed address holds its key. */
const withoutSecrets = (path: string): string => {
  const address = isAddress(path) ? URL.parse(path) : undefined;
  return address ? `${address.origin}${address.pathname}${address.search && '?…'}` : path;
};
