import { toPlainError } from '../../../common/messages/plainError.ts';
import type { ScriptKind } from '../../../config/registry/scriptKind.ts';
import type { Entity } from '../../../model/entity.ts';
import { isRecord, textOf } from '../../../model/objects.ts';
import { getDropOptions, tellDrops } from '../../writing/drops.ts';
import type { NamedScript, ScriptJob, ScriptMessage, ScriptPart, ScriptWriter } from '../../writing/writer.ts';
import { collectBucketData, collectEntityData, collectModelData, collectViewData, getSharedData } from './payloads.ts';

/** Scripts that a plugin's code writes. Nothing that it answers is taken on trust. */
export const createPluginWriter = ({ separateBucket, validation }: ScriptKind): ScriptWriter => ({
  entity: async (job, entity) => {
    const script = readItemScript(job, await job.callPlugin('generateScript', await collectEntityData(job, entity)));
    await tellPluginDrops(job, entity);
    return script;
  },
  view: async (job, view) =>
    readItemScript(job, await job.callPlugin('generateViewScript', collectViewData(job, view))),
  container: async (job, chosen) =>
    readWholeScript(job, await job.callPlugin('generateContainerScript', await collectBucketData(job, chosen))),
  model: async (job, containers) => {
    const answer = await job.callPlugin('generateModelScript', await collectModelData(job, containers));
    await tellPluginDrops(job, containers[0]?.entities[0]);
    return readWholeScript(job, answer);
  },
  ...(separateBucket && { separated }),
  ...(validation && { validate }),
});

/**
 * Of an alter script, whoever runs it hears whether it deletes something, if the plugin can tell.
 * @param changes the only entity of a delta model
 */
const tellPluginDrops = async (job: ScriptJob, changes: Entity | undefined): Promise<void> => {
  if (!job.model.compMode || !changes || getDropOptions(job.kind).length === 0) return;
  const data = await collectEntityData(job, changes);
  const isDrop = await job.callPlugin('isDropInStatements', data).catch((error: unknown) => {
    if (toPlainError(error)['code'] !== 'HANDLER_IS_NOT_DEFINED') throw error;
  });
  if (isDrop === true) job.warn?.(tellDrops(job, 'SCRIPTS___WOULD_DELETE'));
};

const separated: ScriptWriter['separated'] = async (job, chosen) => {
  const data = await collectBucketData(job, chosen);
  const options = { ...data.options, separateBucket: true };
  const answer = await job.callPlugin('generateContainerScript', { ...data, options });
  if (!isRecord(answer)) throw new Error(noScript);

  const readNamed = (scripts: unknown): readonly NamedScript[] =>
    (Array.isArray(scripts) ? scripts : []).map((each) => ({
      name: String(each?.name),
      script: readText(each?.script),
    }));
  const { container = '', entities, views } = answer;
  return { container: readText(container), entities: readNamed(entities), views: readNamed(views) };
};

const validate: ScriptWriter['validate'] = async (job, script) => {
  const shared = getSharedData(job);
  const targetScriptOptions = { ...shared.targetScriptOptions, modelDirectory: job.options.modelDirectory };
  const answer = await job.callPlugin('validate', { ...shared, isNativeTarget: false, targetScriptOptions, script });
  if (Array.isArray(answer)) return answer.filter(isRecord).map(readMessage);

  return [{ type: 'error', label: 'error', title: 'Messages must be array', context: `Received ${typeof answer}` }];
};

const readMessage = ({ type, title, label, context }: Readonly<Record<string, unknown>>): ScriptMessage => ({
  type: String(type),
  title: String(title ?? ''),
  label: String(label ?? ''),
  context: isRecord(context) ? String(context['message'] ?? JSON.stringify(context)) : String(context ?? ''),
});

/** A panel shows all parts. The file of an entity has the first; that of a container has all, one on the other. */
const readItemScript = ({ options }: ScriptJob, answer: unknown): readonly ScriptPart[] =>
  options.origin === 'ui' ? readParts(answer) : readParts(answer).slice(0, 1);

const readWholeScript = ({ options }: ScriptJob, answer: unknown): readonly ScriptPart[] => {
  const parts = readParts(answer);
  return options.origin === 'ui' ? parts : [{ script: parts.map(({ script }) => script).join('') }];
};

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
