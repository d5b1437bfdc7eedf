/*
 * Turns a plugin's answers into checked script parts. For each level a payload is collected and
 * sent through job.callPlugin, and the answer is read by helpers that throw when a script isn't
 * text. Scripts of entities, containers and models then go through a second question to the
 * plugin, whether something is dropped, which can only add a warning. The methods for separate
 * buckets and for validation are there only if the script kind asks for them, so callers must test
 * for them first.
 */
import { toPlainError } from '../../../common/messages/plainError.ts';
import type { ScriptKind } from '../../../config/registry/scriptKind.ts';
import { isRecord, textOf } from '../../../model/objects.ts';
import { getDropOptions, explainDrops } from '../../writing/drops.ts';
import type { NamedScript, ScriptJob, ScriptMessage, ScriptPart, ScriptWriter } from '../../writing/writer.ts';
import {
  collectContainerData,
  collectEntityData,
  collectModelData,
  collectValidationData,
  collectViewData,
} from './payloads.ts';

/** Writes scripts by a plugin's code. All of its results are checked. */
export const createPluginWriter = ({ separateBucket, validation }: ScriptKind): ScriptWriter => ({
  entity: async (job, entity) => {
    const script = readItemScript(job, await job.callPlugin('generateScript', await collectEntityData(job, entity)));
    // The payload is passed as a function, so it is collected a second time only when the question
    // about drops is really asked.
    await warnOfDrops(job, () => collectEntityData(job, entity));
    return script;
  },
  // Many plugins don't write scripts for views.
  view: async (job, view) => {
    const answer = await callIfThere(job, 'generateViewScript', collectViewData(job, view));
    return answer === undefined ? [] : readItemScript(job, answer);
  },
  container: async (job, chosen) => {
    const data = await collectContainerData(job, chosen);
    const script = readWholeScript(job, await job.callPlugin('generateContainerScript', data));
    await warnOfDrops(job, async () => data);
    return script;
  },
  model: async (job, containers) => {
    const answer = await job.callPlugin('generateModelScript', await collectModelData(job, containers));
    // A delta model has one entity.
    const [changes] = containers[0]?.entities ?? [];
    // Without a container or an entity there is nothing to ask about, and the script is still
    // read.
    if (changes) await warnOfDrops(job, () => collectEntityData(job, changes));
    return readWholeScript(job, answer);
  },
  ...(separateBucket && { separated }),
  ...(validation && { validate }),
});

/** Warns if an alter script deletes something, which the plugin may be able to tell. */
const warnOfDrops = async (job: ScriptJob, collect: () => Promise<object>): Promise<void> => {
  // Leaves before collect() runs, so ordinary models and kinds without drop options cost no
  // further plugin call.
  if (!job.model.compMode || getDropOptions(job.kind).length === 0) return;
  const isDrop = await callIfThere(job, 'isDropInStatements', await collect());
  // Only a literal true warns. A plugin without the method gives undefined, and so no warning.
  if (isDrop === true) job.warn?.(explainDrops(job, 'SCRIPTS___WOULD_DELETE'));
};

/** Returns nothing if the plugin doesn't have the method. */
const callIfThere = (job: ScriptJob, method: string, data: object): Promise<unknown> =>
  job.callPlugin(method, data).catch((error: unknown) => {
    // Any other error goes on to the caller, so a plugin that fails isn't mistaken for one that
    // lacks the method.
    if (toPlainError(error).code !== 'HANDLER_IS_NOT_DEFINED') throw error;
    return undefined;
  });

const separated: ScriptWriter['separated'] = async (job, chosen) => {
  const data = await collectContainerData(job, chosen);
  // The flag is set on copies, after the spread, so that it wins over an option of the same name
  // and leaves the collected data as it was.
  const options = { ...data.options, separateBucket: true };
  const answer = await job.callPlugin('generateContainerScript', { ...data, options });
  if (!isRecord(answer)) throw new Error(noScript);
  await warnOfDrops(job, async () => data);

  // An answer without a list counts as an empty list, but an entry whose script isn't text makes
  // the whole answer fail.
  const readNamed = (scripts: unknown): readonly NamedScript[] =>
    (Array.isArray(scripts) ? scripts : []).map((each) => ({
      name: String(each?.name),
      script: readText(each?.script),
    }));
  // The default covers only a container that is left out. With null, readText throws.
  const { container = '', entities, views } = answer;
  return { container: readText(container), entities: readNamed(entities), views: readNamed(views) };
};

const validate: ScriptWriter['validate'] = async (job, script) => {
  const answer = await job.callPlugin('validate', collectValidationData(job, script));
  if (Array.isArray(answer)) return answer.filter(isRecord).map(readMessage);

  return [{ type: 'error', label: 'error', title: 'Messages must be array', context: `Received ${typeof answer}` }];
};

const readMessage = ({ type, title, label, context }: Readonly<Record<string, unknown>>): ScriptMessage => ({
  type: String(type),
  title: String(title ?? ''),
  label: String(label ?? ''),
  context: isRecord(context) ? String(context['message'] ?? JSON.stringify(context)) : String(context ?? ''),
});

/** A panel shows all parts. The file of an entity has the first, and that of a container has all of them. */
const readItemScript = ({ options }: ScriptJob, answer: unknown): readonly ScriptPart[] =>
  options.origin === 'ui' ? readParts(answer) : readParts(answer).slice(0, 1);

const readWholeScript = ({ options }: ScriptJob, answer: unknown): readonly ScriptPart[] => {
  const parts = readParts(answer);
  // Nothing is put between the parts: "one" and "two" become "onetwo", so a plugin has to end its
  // parts with the line breaks it wants.
  return options.origin === 'ui' ? parts : [{ script: parts.map(({ script }) => script).join('') }];
};

/**
 * A plain text becomes one part without a title. For an empty entry in a list, readText throws
 * before the title is read, so the unguarded accesses after it aren't reached.
 */
const readParts = (answer: unknown): readonly ScriptPart[] =>
  Array.isArray(answer)
    ? answer.map((part) => ({
        script: readText(part?.script),
        title: textOf(part.title),
        fileName: textOf(part.fileName),
      }))
    : [{ script: readText(answer) }];

const readText = (script: unknown): string => {
  if (typeof script !== 'string') throw new Error(noScript);
  return script;
};

const noScript =
  'The plugin answered with something that is no script. Look for a newer version of it, or tell its maker.';
