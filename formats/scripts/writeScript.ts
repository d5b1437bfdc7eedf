import { assertNever } from '../../common/assertNever.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import { getEntityForForwardEngineering } from '../../model/forwardEngineering.ts';
import type { Definition } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { View } from '../../model/view.ts';
import { readDialect } from '../../config/writtenDialect.ts';
import { findNameFaults } from '../../modelling/checks/namesInDatabase.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { getIgnoredOptions, getScriptHeader, completeGenerationChoices } from './generationOptions.ts';
import {
  canShowDelta,
  commentsDeactivated,
  findFormat,
  getKind,
  getKindOfContent,
  getWriterKey,
  type KindChoice,
} from './kinds.ts';
import { prepareModel } from './prepareModel.ts';
import type { ChosenContainer, Script, ScriptJob, ScriptOptions, ScriptPart, ScriptWriter } from '../writing/writer.ts';
import { findDialect, findDialectOf } from '../sql/dialectNames.ts';
import { findWriter } from './writers.ts';

export interface ScriptRequest
  extends
    KindChoice,
    Partial<Pick<ScriptJob, 'layout' | 'modelLink' | 'progress' | 'warn' | 'callPlugin' | 'evaluateFakes'>> {
  readonly model: Model;
  readonly options?: ScriptOptions;
  /** The ids of the chosen entities, views and edges. When left out, all. */
  readonly ids?: ReadonlySet<Id> | undefined;
  readonly appVersion?: string;
  /** For files: the definition of another file, with its link relative to a folder below that of all scripts. */
  readonly seenFromFolder?: (folder: string, definition: Definition) => Definition;
}

/**
 * The subject of a script. An entity may be a view or an edge; a container without id stands for objects without one.
 */
export type ScriptSubject =
  | { readonly level: 'entity'; readonly id: Id }
  | { readonly level: 'container'; readonly id?: Id | undefined }
  | { readonly level: 'model' };

/** Writes a script. It has no parts if its subject doesn't exist, or is left out because it is deactivated. */
export const writeSubject = async (writing: Writing, subject: ScriptSubject): Promise<readonly ScriptPart[]> => {
  switch (subject.level) {
    case 'entity':
      return writeItem(writing, subject.id);
    case 'container': {
      const chosen = getChosenContainers(writing).find(({ container }) => container?.id === subject.id);
      return chosen ? writeContainer(writing, chosen) : [];
    }
    case 'model':
      return writeModel(writing);
    default:
      return assertNever(subject);
  }
};

/** The script as a single text, for files. */
export const joinParts = (parts: readonly ScriptPart[]): string => joinTexts(parts.map(({ script }) => script));

export interface Writing {
  readonly request: ScriptRequest;
  readonly writer: ScriptWriter;
  readonly job: ScriptJob;
}

export const startWriting = async (request: ScriptRequest): Promise<Writing> => {
  const {
    target,
    model,
    layout,
    modelLink,
    progress = async () => {},
    callPlugin = refusePlugin,
    warn,
    evaluateFakes,
  } = request;
  const kind = getKind(request);
  if (model.compMode && !canShowDelta(request)) throw new Error(getText('SCRIPTS___NO_ALTER_SCRIPT'));
  const loadWriter = findWriter(getWriterKey(request));
  if (!loadWriter) throw new Error(`This version can't write scripts of the kind "${getWriterKey(request)}".`);

  const content = getKindOfContent(request);
  const usual = Object.fromEntries((kind.additionalOptions ?? []).map(({ id, value }) => [id, value]));
  const options = {
    ...request.options,
    additionalOptions: { ...usual, ...request.options?.additionalOptions },
    scriptGenerationOptions: completeGenerationChoices(content, request.options?.scriptGenerationOptions),
  };
  const keepsDeactivated = commentsDeactivated(request, model);
  const prepare = (given: Model): Model =>
    prepareModel({ target, model: given, kind: content, options, keepsDeactivated });
  const job = {
    target,
    model: prepare(model),
    relationships: model.relationships?.map((each) => asOwnItem(model, each)),
    layout,
    modelLink,
    kind,
    format: findFormat(request),
    options,
    progress,
    warn,
    callPlugin,
    evaluateFakes,
  };

  const writer = await loadWriter(kind);
  const { alter } = writer;
  if (!model.compMode || !alter) return { request, writer, job };

  const { prepareDelta } = await import('./prepareDelta.ts');
  // The script may be for another database than the target's.
  const ddlType = job.format?.ddlType || kind.ddlType;
  const dialect = ddlType ? findDialect(ddlType) : findDialectOf(target);
  const delta = prepareDelta(model, { target, prepare, defaultSchemaName: dialect?.defaultSchemaName });
  // A delta model has one entity, whose script is that of the whole model.
  return {
    request,
    writer: { entity: () => alter({ ...job, model: delta.new, relationships: undefined }, delta) },
    job,
  };
};

const refusePlugin = (): Promise<never> => Promise.reject(new Error("A plugin's code can't run here."));

/**
 * Warns of repeated names in scripts for other programs: a server refuses them, and a document only keeps the last. A
 * delta model has most names twice, as they were and as they are. Its script warns by itself.
 */
export const warnOfNames = ({ request: { ids, model }, job }: Writing): void => {
  if (!job.warn || model.compMode) return;
  const { repeated, nameless } = findNameFaults({ ...job, dialect: readDialect(job.format?.ddlType) }, ids);
  const list = (names: readonly string[]): string => shortenList(names).join(', ');
  if (repeated.length > 0) job.warn(getText('SCRIPTS___REPEATED_NAMES', { names: list(repeated) }));
  if (nameless.length > 0) job.warn(getText('SCRIPTS___NAMELESS', { places: list(nameless) }));
};

/** If objects were chosen, only the containers with some of them, or that were chosen themselves. */
export const getChosenContainers = ({
  request: { ids },
  job: { model, kind },
}: Writing): readonly ChosenContainer[] => {
  const group = <Item extends Entity | View>(items: readonly Item[] = []) =>
    Map.groupBy(
      items.filter(({ id }) => ids?.has(id) ?? true),
      ({ bucketId }) => bucketId ?? '',
    );
  const entities = group(model.collections);
  const views = group(kind.views === false ? [] : model.views);

  return [undefined, ...(model.buckets ?? [])].flatMap((container) => {
    const id = container?.id ?? '';
    const chosen = { ...(container && { container }), entities: entities.get(id) ?? [], views: views.get(id) ?? [] };
    return entities.has(id) || views.has(id) || (container && (ids?.has(id) ?? true)) ? [chosen] : [];
  });
};

/** Leaves out views on tables that aren't in the script, since they couldn't be created. */
const withoutLoneViews = ({ request, job }: Writing, chosen: ChosenContainer): ChosenContainer => {
  const { ids } = request;
  if (!ids || !['TargetScript', 'DdlScript'].includes(getWriterKey(request))) return chosen;

  const isLone = ({ viewOn }: View): boolean => Boolean(viewOn && !ids.has(viewOn));
  const hasEntities = () => job.model.collections?.some(({ id }) => ids.has(id));
  return chosen.views.some(isLone) && hasEntities() ? { ...chosen, views: without(chosen.views, isLone) } : chosen;
};

export const writeItem = async ({ writer, job }: Writing, id: Id): Promise<readonly ScriptPart[]> => {
  const view = indexById(job.model.views).get(id);
  if (view && writer.view) return toParts(await writer.view(job, view));

  const { entity } = getEntityForForwardEngineering({ id, model: job.model });
  return entity && writer.entity ? toParts(await writer.entity(job, entity)) : [];
};

export const writeContainer = async (writing: Writing, chosen: ChosenContainer): Promise<readonly ScriptPart[]> => {
  const { writer, job } = writing;
  if (writer.container) return toParts(await writer.container(job, withoutLoneViews(writing, chosen)));

  const scripts = [];
  for (const item of [...chosen.entities, ...chosen.views]) {
    await job.progress(getNameInDatabase(item));
    scripts.push(await writeItem(writing, item.id));
  }
  return mergeScripts(scripts);
};

export const writeModel = async (writing: Writing): Promise<readonly ScriptPart[]> => {
  const { writer, job } = writing;
  const containers = getChosenContainers(writing).map((chosen) => withoutLoneViews(writing, chosen));
  if (writer.model) return addHeader(writing, toParts(await writer.model(job, containers)));

  const scripts = [];
  for (const chosen of containers) scripts.push(await writeContainer(writing, chosen));
  return addHeader(writing, mergeScripts(scripts));
};

/** Only DDL with options for its content has a header. */
const addHeader = ({ request, job }: Writing, parts: readonly ScriptPart[]): readonly ScriptPart[] => {
  const { target, kind, options } = job;
  const [first] = parts;
  if (!first?.script.trim() || !kind.scriptGenerationOptions?.length || getWriterKey(request) !== 'DdlScript')
    return parts;

  const ignored = getIgnoredOptions(kind, options.scriptGenerationOptions);
  const header = getScriptHeader({ target, ignored, appVersion: request.appVersion ?? '' });
  return parts.with(0, { ...first, script: `${header}\n\n${first.script}` });
};

export const toParts = (script: Script): readonly ScriptPart[] => (typeof script === 'string' ? [{ script }] : script);

/** Merges parts with the same title: all statements, then all samples. */
const mergeScripts = (scripts: readonly (readonly ScriptPart[])[]): readonly ScriptPart[] =>
  [...Map.groupBy(scripts.flat(), ({ title }) => title ?? '')].map(([title, parts]) => ({
    ...(title && { title }),
    script: joinParts(parts),
  }));

const joinTexts = (texts: readonly string[]): string => {
  const written = texts.filter((text) => text !== '');
  return written.map((text, index) => (index < written.length - 1 ? text.trimEnd() : text)).join('\n\n');
};
