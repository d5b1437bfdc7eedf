/*
 * Turns a saved model into a documentation file from the command line. The paths in the arguments
 * are checked before a window is opened, since the later steps work on the state of that window.
 * The model is opened there, `select` translates typed names into ids, `readOptions` translates
 * typed words into settings, and both go to `exportToFile` in one request. What can't be used at
 * all is thrown; what can be passed over becomes a warning on `output`.
 */
import { fitToShownNames } from '../../ui/editing/names/shownNames.ts';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, extname } from 'node:path';
import { getText } from '../../config/texts/getText.ts';
import type { DocumentationSelection, DocumentFormat } from '../../formats/documentation/request.ts';
import { selectByNames } from '../../formats/scripts/commandChoices.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import { exportToFile } from '../../ui/documents/exportToFile.ts';
import type { DocumentationOptions } from '../../ui/store/documentationOptions.ts';
import { completePath } from '../files/ownPlace.ts';
import type { GendocOptions } from './commands/gendoc.ts';
import type { CommandRun } from './defineCommand.ts';
import { errors } from './errors.ts';
import { parseArray, parseSelectedObjects } from './notations.ts';

type Run = CommandRun<GendocOptions>;

/** Runs `gendoc`. Settings without an option are as the person has chosen them in the window. */
export const generateDocFromTerminal = async (run: Run): Promise<void> => {
  const { options, output } = run;
  // The ending may be left out: `shop` is looked up as `shop.json`, while `shop.JSON` stays as
  // typed.
  const modelPath = /\.json$/i.test(options.model) ? options.model : `${options.model}.json`;
  if (!existsSync(modelPath)) throw new Error(`${errors.MODEL_EXIST}${modelPath}`);
  if (options.logo && !existsSync(options.logo))
    throw new Error("--logo param doesn't contain path to an existing file");

  const { attribTree } = options;
  if (!ownValue(treeViews, attribTree)) output.warn(getText('DOCUMENTATION___UNKNOWN_TREE_VIEW', { attribTree }));

  // The format comes from the option, else from the ending of the file, else it is HTML. So
  // `shop.htm` gives `html` and gets no further ending, while `shop.md` with the format `html` has
  // `.html` handed to `completePath`.
  const ending = ownValue(formats, extname(options.doc).slice(1).toLowerCase());
  const format = options.format ? formats[options.format] : (ending ?? 'html');
  const window = await run.openWindow();
  await window.openModel(modelPath);
  window.dispatch(fitToShownNames);
  const selection = select(window.getState().mainModel, run);

  try {
    const path = completePath(options.doc, ending === format ? '' : `.${format}`);
    await mkdir(dirname(path), { recursive: true });
    const { openDoc, displayName } = options;
    await window.perform(exportToFile({ format, path, selection, openDoc, displayName, options: readOptions(run) }));
  } catch (error) {
    // The message is extended in place, so that the same error goes on with its type and stack.
    if (error instanceof Error) error.message += `\n${getText('DOCUMENTATION___FAILED')}`;
    throw error;
  }
  output.report(getText('DOCUMENTATION___MARKDOWN_SUCCEED_MESSAGE'));
};

const formats = { html: 'html', htm: 'html', pdf: 'pdf', md: 'md', markdown: 'md' } as const satisfies Record<
  string,
  DocumentFormat
>;
/** Scripts rely on it that any other word means all. */
const treeViews = { all: 'ALL', complex: 'COMPLEX_TYPE', none: 'NONE' } as const;
const properties = { all: 'ALL', notEmpty: 'NOT_EMPTY', not_empty: 'NOT_EMPTY', none: 'NONE' } as const;

/**
 * A word for the tree that `treeViews` doesn't know, and that has been warned of by now, ends as
 * `ALL`. Without a logo its key is left out altogether.
 */
const readOptions = ({ options }: Run): Partial<DocumentationOptions> => ({
  modelERDiagram: options.diagram,
  sepContDiag: options.sepContDiag,
  entityDiagrams: options.entityDiagrams,
  attributeTreeView: ownValue(treeViews, options.attribTree) ?? 'ALL',
  properties: properties[options.properties],
  includeJsonSchema: options.jsonSchema,
  includeJsonData: options.jsonData,
  ...(options.logo && { documentationLogo: options.logo }),
});

const select = (model: Model, { options, output }: Run): DocumentationSelection => {
  // Gathers the unknown names of entities, views and diagram views, so that one warning tells them
  // together.
  const missing: string[] = [];
  const pick = (items: readonly { readonly id: Id; readonly name?: string }[] = [], typed?: string): readonly Id[] => {
    // Without a typed list `names` is undefined, and each item is taken. If `a` and `b` are typed
    // and the model has just `a`, then `a` is taken and `b` is noted as missing; if it has
    // neither, the command fails.
    const names = parseArray(typed);
    const unknown = (names ?? []).filter((name) => !items.some((item) => item.name === name));
    // As with entities, at least one of the named views must exist.
    if (unknown.length > 0 && unknown.length === names?.length)
      throw new Error(getText('FE_CLI___WARNING_NOT_FOUND', { names: unknown }));
    missing.push(...unknown);
    return items.filter(({ name = '' }) => names?.includes(name) ?? true).map(({ id }) => id);
  };
  const entities = parseSelectedObjects(options.entities);
  // A schema that is named as a whole comes with its views, unless others are named.
  const views = options.views === undefined ? model.views : [];
  const named = entities && selectByNames({ ...model, views, relationships: [] }, entities);
  if (named?.ids.size === 0 && named.missing.length > 0) throw new Error(getText('FE_CLI___ERROR_NO_COLLECTIONS'));
  missing.push(...(named?.missing ?? []));

  // Without named entities, all buckets and collections are taken. Views come from `pick`, unless
  // entities are named and views are not: then `named` has settled them already, and picking would
  // add every view of the model.
  const objects = new Set([
    ...(named?.ids ?? [...pick(model.buckets), ...pick(model.collections)]),
    ...(named && options.views === undefined ? [] : pick(model.views, options.views)),
  ]);
  const diagramViews = new Set(pick(model.diagramViews, options.diagramViews));
  if (missing.length > 0) output.warn(getText('FE_CLI___WARNING_NOT_FOUND', { names: missing }));
  return {
    objects,
    erDiagramViews: diagramViews,
    graphDiagramViews: diagramViews,
    modelDiagram: options.diagram,
    modelGraphDiagram: options.diagram,
    relationships: options.relationships,
    graphRelationships: options.relationships,
  };
};
