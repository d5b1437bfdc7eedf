/*
 * Decides which files a request results in, where they lie and what they are called. Writing is
 * started once, and a Tree then carries it with the layout and the naming functions to the
 * function for the chosen level. That function walks the chosen containers, asks for a name for
 * each folder and file, and has the scripts written one after the other. Because the names in a
 * tree come from one shared namer, the order of the calls decides which of two namesakes gets a
 * number.
 */
import { assertNever } from '../../common/assertNever.ts';
import { capitalize } from '../../common/capitalize.ts';
import { cleanFileName } from '../../common/fileName.ts';
import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import { getEntityForForwardEngineering } from '../../model/forwardEngineering.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { createNamer } from './fileNames.ts';
import { findFormat, getFileInfo, getKind } from './kinds.ts';
import type { ChosenContainer, ScriptWriter } from '../writing/writer.ts';
import {
  getChosenContainers,
  joinParts,
  startWriting,
  toParts,
  warnOfNames,
  writeContainer,
  writeItem,
  writeModel,
  type ScriptRequest,
  type Writing,
} from './writeScript.ts';

export interface ScriptFile {
  /** The path below the chosen folder, with "/" between its steps. It never leads out of the folder. */
  readonly path: string;
  /** Large texts come in portions, which are created while they are read. */
  readonly text: string | AsyncIterable<string>;
}

export interface FileLayout {
  /** The kind of object for which there is one file each. */
  readonly level: ScriptLevel;
  readonly useStructuredPath?: boolean;
  /** Whether entities without a container are written directly, instead of into a folder of their own. */
  readonly skipUndefinedLevel?: boolean;
  /** Whether the model's definitions also get a file, if the kind supports it. */
  readonly generateDefinitions?: boolean;
  /** Replaces the extension of the kind. */
  readonly extension?: string;
}

/** Writes the files for all chosen objects. */
export const writeScriptFiles = async (request: ScriptRequest, layout: FileLayout): Promise<readonly ScriptFile[]> => {
  const writing = await startWriting(request);
  warnOfNames(writing);
  const base = getDefaultName(request, layout);
  // An empty extension in the layout counts as none, and the kind's own is used.
  const extension = layout.extension || getFileInfo(request).extension;
  // One namer serves the whole request. With one for each folder or function, two objects could be
  // given the same path.
  const name = createNamer();
  const tree: Tree = {
    writing,
    layout,
    base,
    addFolder: (folder, called) => name(folder, called),
    createFile: (folder, called, text) => ({ path: name(folder, called, extension), text }),
  };

  switch (layout.level) {
    case 'model':
      // A single file has nothing to clash with, so it needs no namer.
      return [{ path: addExtension(base, extension), text: joinParts(await writeModel(writing)) }];
    case 'container':
      return writeByContainer(tree);
    case 'entity':
      // A writer that answers with separate scripts goes first, and takes the place of writing
      // entity by entity.
      return writing.writer.separated ? writeSeparated(tree, writing.writer.separated) : writeByEntity(tree);
    default:
      return assertNever(layout.level);
  }
};

/**
 * The name of a single file, or of the folder for several. With the structured form, versions and kinds don't overwrite
 * each other.
 */
export const getDefaultName = (
  request: ScriptRequest,
  { useStructuredPath }: Pick<FileLayout, 'useStructuredPath'>,
): string => {
  const { code, modelName, version } = request.model;
  const format = findFormat(request);
  const structure = [String(version ?? ''), getKind(request).name, format?.name ?? format?.keyword ?? ''];

  // Steps are cleaned before they are joined, so a "/" in a name can't add a folder. Empty ones
  // are dropped: version 2.1 gives "Shop/2.1/JSON Schema", no version "Shop/JSON Schema".
  return [code || modelName, ...(useStructuredPath ? structure.filter(Boolean) : [])].map(cleanFileName).join('/');
};

export const addExtension = (name: string, extension: string): string =>
  extension ? `${name}.${cleanFileName(extension)}` : name;

interface Tree {
  readonly writing: Writing;
  readonly layout: FileLayout;
  readonly base: string;
  readonly addFolder: (folder: string, name: string) => string;
  readonly createFile: (folder: string, name: string, text: ScriptFile['text']) => ScriptFile;
}

const writeByContainer = async ({ writing, base, createFile }: Tree): Promise<readonly ScriptFile[]> => {
  const files = [];
  for (const chosen of getChosenContainers(writing)) {
    files.push(createFile(base, getContainerName(writing, chosen), joinParts(await writeContainer(writing, chosen))));
  }
  return files;
};

const writeByEntity = async (tree: Tree): Promise<readonly ScriptFile[]> => {
  const { writing, layout, base, addFolder, createFile } = tree;
  const { writer, job } = writing;
  const files: ScriptFile[] = [];
  for (const [bucketId, entities] of groupItems(writing)) {
    const container = indexById(job.model.buckets).get(bucketId);
    const isSkipped = !container && layout.skipUndefinedLevel;
    // The folder is named once per container, before its entities. Asking again for each entity
    // would give numbered folders.
    const folder = isSkipped ? base : addFolder(base, getContainerName(writing, { container }));
    for (const entity of entities) files.push(...(await writeEntityFile(tree, folder, entity)));
  }
  if (layout.generateDefinitions && writer.definitions) {
    const name = getTargetText(job.target, 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS');
    // The definitions lie in the base folder, so links to other files have to be seen from there.
    files.push(createFile(base, name, joinParts(toParts(await writer.definitions(goInto(writing, base).job)))));
  }
  return files;
};

/** The chosen entities, views and edges, all as entities, by their containers. */
const groupItems = (writing: Writing): ReadonlyMap<Id, readonly Entity[]> => {
  const { request, job } = writing;
  // The chosen containers hold no edges, so these are added here, but only for writers without a
  // method for views.
  const edges = writing.writer.view ? [] : (job.model.graphConnections ?? []);
  const items = [
    ...getChosenContainers(writing).flatMap(({ entities, views }) => [...entities, ...views]),
    ...edges.filter(({ id }) => request.ids?.has(id) ?? true),
  ].flatMap(({ id }) => getEntityForForwardEngineering({ id, model: job.model }).entity ?? []);

  // Objects without a container share the empty key, for which no bucket is found later.
  return Map.groupBy(items, ({ bucketId }) => bucketId ?? '');
};

/** Nothing for a view if the target has no scripts for views. */
const writeEntityFile = async (
  { writing, base, createFile }: Tree,
  folder: string,
  entity: Entity,
): Promise<readonly ScriptFile[]> => {
  const { writer, job } = writing;
  const name = getNameInDatabase(entity);
  // Several samples may be large, so they are handed on as portions that are written while the
  // file is read. One sample takes the usual way below.
  if (writer.portions && (job.options.numberOfDocuments ?? 1) > 1) {
    return [createFile(folder, name, writer.portions(job, entity))];
  }

  await job.progress(name);
  const parts = await writeItem(goInto(writing, folder), entity.id);
  const [first] = parts;
  // No parts means no file. A file name from the first part moves the file from the container's
  // folder to the base folder, and the other parts are joined into it.
  return first ? [createFile(first.fileName ? base : folder, first.fileName || name, joinParts(parts))] : [];
};

const goInto = (writing: Writing, folder: string): Writing => {
  const { request, job } = writing;
  const { seenFromFolder } = request;

  // The job is copied, since each folder needs links of its own while the original job is used for
  // the next one.
  return seenFromFolder
    ? { ...writing, job: { ...job, seenFromFile: (definition) => seenFromFolder(folder, definition) } }
    : writing;
};

const writeSeparated = async (
  { writing, base, addFolder, createFile }: Tree,
  separate: NonNullable<ScriptWriter['separated']>,
): Promise<readonly ScriptFile[]> => {
  const { job } = writing;
  const files: ScriptFile[] = [];
  for (const chosen of getChosenContainers(writing)) {
    const { container, entities, views } = await separate(job, chosen);
    const name = getContainerName(writing, chosen);
    const folder = addFolder(base, name);
    // A container that exists gets its file even if the script is empty. For objects without a
    // container, an empty script is left out.
    if (container || chosen.container) files.push(createFile(folder, name, container));

    for (const [key, scripts] of [
      ['DOCUMENTATION___COLLECTIONS', entities],
      ['DOCUMENTATION___VIEWS', views],
    ] as const) {
      // The folder is a translated label in small letters, such as "collections". If there are no
      // scripts its name is taken, but no file is created.
      const below = addFolder(folder, getTargetText(job.target, key).toLowerCase());
      for (const each of scripts) files.push(createFile(below, each.name, each.script));
    }
  }
  return files;
};

const getContainerName = ({ job: { target, model } }: Writing, { container }: Pick<ChosenContainer, 'container'>) => {
  if (container) return getNameInDatabase(container);

  const bucket = getTargetText(target, 'PROPERTIES_PANE___COLLECTION_BUCKET');
  // In a delta model the group without a container stands for the comparison, so it gets another
  // label than objects that merely lack one.
  return model.compMode
    ? getTargetText(target, 'FE__BUCKETS_COMP_MODE', { bucket: capitalize(bucket) })
    : getTargetText(target, 'FE__UNDEFINED_BUCKET', { bucket });
};
