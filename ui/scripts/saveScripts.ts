import type { FilePortion } from '../../common/channels/fileTrees.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { getText } from '../../config/texts/getText.ts';
import { getKind } from '../../formats/scripts/kinds.ts';
import { writeScriptFiles, type FileLayout, type ScriptFile } from '../../formats/scripts/scriptFiles.ts';
import type { ScriptRequest } from '../../formats/scripts/writeScript.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { Thunk } from '../store/store.ts';
import { getScriptRequest, runScripts, type ScriptChoice } from './scriptRun.ts';

export interface Saving {
  readonly choice: ScriptChoice;
  readonly layout: FileLayout;
  readonly folder: string;
  /** For the one file of a model's script, in place of the name that it would get. */
  readonly fileName?: string;
}

/** Writes scripts into a folder: all of them, or none. Answers with their paths in it; after a cancel, with nothing. */
export const saveScripts = ({
  choice,
  layout,
  folder,
  fileName,
}: Saving): Thunk<Promise<readonly string[] | undefined>> =>
  function saveScriptsAction(dispatch, getState, { host: { main } }) {
    const asked = getScriptRequest(getState(), choice);
    const { target } = asked;
    const { useStructuredPath, skipUndefinedLevel } = forwardEngineeringOptions.get(getState());

    const title = getText(target, 'MODAL_WINDOW___FORWARDING');
    return dispatch(
      runLong({ title, message: getText(target, 'CENTRAL_PANE___FE_SCRIPT_IS_GENERATING') }, ({ signal, report }) => {
        const total = countSteps(asked);
        let done = 0;
        const run = {
          signal,
          onItem: (name: string) => {
            const message = getText(target, 'SCRIPTS___GENERATING', { name });
            report({ message, fraction: Math.min(1, (done += 1) / total) });
          },
          onPluginProgress: ({ message, progress }: { readonly message: string; readonly progress?: number }) =>
            report({ message, ...(progress !== undefined && { fraction: progress / 100 }) }),
        };
        const write = async (request: ScriptRequest) => {
          await main.request('scripts:startLog', {
            appTarget: target.target.link,
            pluginVersion: target.plugin?.version,
          });
          const made = await writeScriptFiles(request, { useStructuredPath, skipUndefinedLevel, ...layout });
          const files = fileName ? made.map((file) => ({ ...file, path: fileName })) : made;
          await writeFiles({ main, folder, files, signal });
          return files.map(({ path }) => path);
        };
        return dispatch(runScripts(choice, run, write));
      }),
    );
  };

const countSteps = (request: ScriptRequest): number => {
  const { ids, model, options } = request;
  const items = [...(model.collections ?? []), ...(model.views ?? [])].filter(({ id }) => ids?.has(id) ?? true);

  return items.length * (getKind(request).generateSamplesInBulk ? 1 : (options?.numberOfDocuments ?? 1));
};

interface FilesToWrite {
  readonly main: Peer;
  readonly folder: string;
  readonly files: readonly ScriptFile[];
  readonly signal: AbortSignal;
}

/** So much goes to the main process at a time: memory stays flat, and a cancel is heard. */
const batch = { characters: 1_000_000, files: 100 };

const writeFiles = async ({ main, folder, files, signal }: FilesToWrite): Promise<void> => {
  const id = await main.request('fileTrees:start', { folder });
  let waiting: FilePortion[] = [];
  let characters = 0;
  const send = async () => {
    await main.request('fileTrees:add', { id, portions: waiting });
    [waiting, characters] = [[], 0];
    signal.throwIfAborted();
  };

  try {
    for (const [index, { path, text }] of files.entries()) {
      for await (const portion of typeof text === 'string' ? [text] : text) {
        waiting.push({ path, text: portion });
        if ((characters += portion.length) > batch.characters) await send();
      }
      if ((index + 1) % batch.files === 0) await send();
    }
    await send();
    await main.request('fileTrees:finish', { id });
  } catch (error) {
    await main.request('fileTrees:discard', { id });
    throw error;
  }
};
