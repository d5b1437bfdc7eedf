import { isCancellation } from '../../common/cancellation.ts';
import { getKind, getLevels, listTargetKinds } from '../../formats/scripts/kinds.ts';
import { joinParts, startWriting, writeSubject } from '../../formats/scripts/writeScript.ts';
import type { Id } from '../../model/ids.ts';
import { runScripts } from '../scripts/scriptRun.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

type ViewScripts = ReadonlyMap<Id, string>;

/** What creates each chosen view in its database. Of a target that writes no script for a single view, there is none. */
export const writeViewScripts = (
  chosen: ReadonlySet<Id> | undefined,
  signal: AbortSignal,
): Thunk<Promise<ViewScripts>> =>
  async function writeViewScriptsAction(dispatch, getState) {
    const target = getTarget(getState());
    const views = (getState().mainModel.views ?? []).filter(({ id }) => !chosen || chosen.has(id));
    const kindKey = listTargetKinds(target).find((key) => {
      const kind = getKind({ target, kindKey: key });
      return kind.views !== false && getLevels(kind).includes('entity');
    });
    if (!kindKey || views.length === 0) return new Map();

    const write = runScripts({ kindKey }, { signal }, async (request): Promise<ViewScripts> => {
      const writing = await startWriting(request);
      const scripts = new Map<Id, string>();
      for (const { id, name } of views) {
        await writing.job.progress(name);
        const script = joinParts(await writeSubject(writing, { level: 'entity', id })).trim();
        if (script) scripts.set(id, script);
      }
      return scripts;
    });
    return dispatch(write).catch((error: unknown) => {
      // A plugin that fails is in the log by now. The dictionary can do without its scripts.
      if (isCancellation(error)) throw error;
      return new Map();
    });
  };
