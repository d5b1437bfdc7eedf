import { validate } from 'uuid';
import { createBreather } from '../../common/breathe.ts';
import { checkFeature, hasGraphDiagram } from '../../config/features/features.ts';
import { memoize } from '../../common/memoize.ts';
import { getPluginInformation } from '../../config/plugins/pluginInformation.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { completeGraphs } from '../../diagrams/graph/graphLayout.ts';
import type { Document } from '../../model/document.ts';
import { withoutLostNames } from '../following/lostNames.ts';
import { markDerivedObjects } from './derivedObjects.ts';
import { adaptItemOnSave } from './fieldTypes.ts';
import { joinRelationshipsAndData } from './graphConnections.ts';
import { gatherCustomProperties } from '../../modelling/relationships/customProperties.ts';
import { mapRelationships } from '../../modelling/relationships/mapRelationships.ts';
import { updateAllDefinitionRefs } from '../../modelling/references/updateAllDefinitionRefs.ts';
import { keysBesideModel, persistenceSchemaVersion } from './header.ts';
import { ensureReadable } from './ensureReadable.ts';
import { addLayout } from './layoutSettings.ts';
import { createItemPrinter, printItemsAhead, printModel } from './printModel.ts';

export interface ModelToWrite {
  readonly document: Document;
  readonly target: TargetConfigs;
  readonly applicationVersion: string;
  /** The id that the model has in this file, if it differs from the one in the window. */
  readonly fileId?: Id | undefined;
}

/** The text of a model's file. `readModelFile` returns an equal document for it. */
export const prepareModelContentForSave = (request: ModelToWrite): string => printModelInChunks(request).join('');

/** The same text in chunks, which can be sent and written one by one. */
export const printModelInChunks = (
  { document, target, applicationVersion, fileId }: ModelToWrite,
  longest?: number,
): readonly string[] => {
  const { layout } = document;
  const marked = markDerivedObjects(mapRelationships(document.model, (each) => gatherCustomProperties(target, each)));
  // By these lists, other programs know what derives from a polyglot definition.
  const model = marked.vodaravoDefinitions?.properties?.length
    ? updateAllDefinitionRefs(marked, ['vodaravoDefinitions'])
    : marked;
  const beginning = { id: '', modelName: '', appTarget: '', dbVendor: target.target.name, persistenceSchemaVersion };

  const file = {
    // Values of the model itself replace these, in the same place.
    ...beginning,
    ...omit(checkFeature(target, 'relationships.hasData') ? joinRelationshipsAndData(model) : model, keysBesideModel),
    applicationInformation: { version: applicationVersion },
    ...(target.plugin && { pluginInformation: { ...model.pluginInformation, ...getPluginInformation(target) } }),
    settings: addLayout(model.settings, hasGraphDiagram(target) ? completeGraphs(document) : layout),
  };
  const chunks = printModel(file, getItemPrinter(target), model.compMode ? model.idToNameHashTable : undefined);

  const named = fileId ? chunks.map((chunk) => replaceModelId(chunk, model.id, fileId)) : chunks;
  return ensureReadable(named, longest);
};

/**
 * A random id is only ever that of the model. One that was made by hand, such as "1", may also be part of other texts,
 * so it is only replaced at the top and at the start of paths.
 */
export const replaceModelId = (text: string, id: Id, fileId: Id): string => {
  if (validate(id) && new Set(id).size > 6) return text.replaceAll(id, fileId);

  const places = /(^ {4}"GUID": |"(?:\w*(?:Path|Field)|path)": \[\s*|^ *\[\s*)("(?:[^"\\]|\\.)*")/gm;
  const [known, own] = [id, fileId].map((each) => JSON.stringify(each));
  return text.replace(places, (whole, before: string, value: string) => (value === known ? `${before}${own}` : whole));
};

let lastPrinting: Promise<void> = Promise.resolve();

/**
 * Prints most of a model beforehand, in the background, since the first printing of a large one takes seconds. One
 * model after the other: of two states that are saved in a row, the earlier one mustn't be written last.
 */
export const printModelAhead = (model: Model, target: TargetConfigs): Promise<void> => {
  const print = () => printItemsAhead(markDerivedObjects(model), getItemPrinter(target), createBreather());
  const printing = lastPrinting.then(print);
  lastPrinting = printing.catch(() => {});
  return printing;
};

const getItemPrinter = memoize(({ target }: TargetConfigs) =>
  createItemPrinter((item) => adaptItemOnSave(withoutLostNames(item), target.link)),
);
