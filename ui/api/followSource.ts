import { getText } from '../../config/texts/getText.ts';
import { followNames } from '../../formats/following/followNames.ts';
import { createStrategyChooser } from '../../formats/importing/conflicts.ts';
import { describeGone } from '../../formats/importing/describeImport.ts';
import { importParts } from '../../formats/importing/importParts.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { withChanges } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { findEntry, getSourceNotes, placeOfField } from '../../model/sourceDigest.ts';
import { type ApiSource, copyAsSchema, createApiSource } from '../../modelling/api/apiModel.ts';
import { findSchemas } from '../../modelling/api/findSchemas.ts';
import { listGoneNames } from '../../modelling/api/sourceItems.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { repairLinks } from '../../modelling/edits/repairLinks.ts';
import { updateExternalAndCrossTargetDefinitions } from '../../modelling/external/externalDefinitions.ts';
import { getPathToFile, type ModelFolders } from '../../modelling/external/links.ts';
import { listLinkedDefinitions } from '../../modelling/external/readModels.ts';
import { getName } from '../../modelling/items/idToNames.ts';

interface Followed {
  readonly model: Model;
  /** What has gone from the source, and what people have lost by that, in words. */
  readonly notes: readonly string[];
}

interface Following extends ModelOfTarget {
  /** The API model before it has got anything new. */
  readonly before: Model | undefined;
  readonly source: ApiSource & { readonly folders: ModelFolders };
}

/**
 * The schemas of an API model as their entities are now. Those that refer to the source are updated like any external
 * definition. The others are copies, which people edit, so the source is read into them again like any schema.
 */
export const followSource = async (following: Following): Promise<Followed> => {
  const { before, source } = following;
  const linked = updateLinked(following);
  const copied = await readCopies({ ...following, model: linked.model });
  const goneNames = [...(before ? listGoneNames(before, source) : []), ...copied.goneNames];
  return {
    model: copied.model,
    notes: [
      ...describeGone(following.target, { goneNames }),
      ...linked.notes,
      ...copied.notes,
      ...describeOtherKind(following),
    ],
  };
};

/** Copies are people's own, so they don't become references when those are wanted now, nor the other way round. */
const describeOtherKind = ({ model, source }: Following): readonly string[] => {
  const names = [...findSchemas(model, source).values()]
    .filter(({ content }) => Boolean(content.link) !== Boolean(source.link))
    .map(({ content }) => getName(content))
    .join(', ');
  return names ? [getText(source.link ? 'API_MODEL___STAY_COPIES' : 'API_MODEL___STAY_REFERENCES', { names })] : [];
};

const updateLinked = ({ target, model, source: { file, folders } }: Following): Followed => {
  const filePath = getPathToFile({ link: file.filePath }, folders);
  const linked = listLinkedDefinitions(model).filter(
    (each) => !each.isLeftOut && getPathToFile(each, folders) === filePath,
  );
  const files = { models: new Map([[filePath, file]]), failures: new Map() };
  const places = new Map(linked.map(({ id }) => [id, {}]));
  const updated = updateExternalAndCrossTargetDefinitions({ target, model, files, folders }, places);
  const repaired = repairLinks({ target, model: updated.model }, model);
  return {
    model: followNames({ target, model: repaired, before: model }),
    notes:
      updated.lost.length > 0 ? [[getText('EXTERNAL_DEFINITIONS___OWN_VALUES_GONE'), ...updated.lost].join('\n')] : [],
  };
};

const readCopies = async ({
  target,
  model,
  source,
}: Following): Promise<Followed & { readonly goneNames: readonly string[] }> => {
  const { file } = source;
  const entities = listTrees(file.jsonData);
  const schemas = findSchemas(model, { ...source, entities });
  const tracing = model.isLineageEnabled && { sourceId: '', isWhole: true };
  const definitions = entities.flatMap((item) => {
    const { id, content } = schemas.get(item.id) ?? {};
    if (!id || content?.link) return [];
    return { ...copyAsSchema({ target, file, item, id }, tracing || undefined), name: content?.name };
  });
  if (definitions.length === 0) return { model, goneNames: [], notes: [] };

  const read = await importParts({
    target,
    model,
    files: [
      {
        path: createApiSource(file).lineageFilePathName ?? '',
        // The file may have another name or none, and its model is still the same.
        sourceName: file.jsonData.id,
        sourceKind: 'api',
        containerName: undefined,
        isSchema: true,
        isWhole: true,
        namesOwnTypes: true,
        parts: { definitions, hasLastingIds: true, isTraced: true },
      },
    ],
    choose: createStrategyChooser(async () => ({ strategy: 'merge', applyToAll: true })),
  });
  return {
    model: withoutDeleted({ target, model: read.model }, model),
    goneNames: read.goneNames,
    notes: [...read.warnings, ...read.replaced],
  };
};

/** The source has no say in what people have deleted from its schemas: an API may keep a column to itself. */
const withoutDeleted = ({ target, model }: ModelOfTarget, before: Model): Model => {
  const there = collectIds(before);
  const clean = <Item extends TreeItem>(item: Item, notesAbove: readonly string[]): Item => {
    const { id, properties = [] }: TreeItem = item;
    // What the source has said of a schema is noted on that as a whole.
    const own = Object.values(getSourceNotes(before, id));
    const notes = own.length > 0 ? own : notesAbove;
    const isDeleted = (field: Field): boolean =>
      !there.has(field.id) && notes.some((text) => findEntry(text, placeOfField(field.id)) !== '');
    const left = mapList(without(properties, isDeleted), (field) => clean(field, notes));
    return left === properties || !item.properties ? item : { ...item, properties: left };
  };
  const definitions = model.definitions && clean(model.definitions, []);
  const cleaned = withChanges(model, definitions && { definitions });
  return cleaned === model ? model : repairLinks({ target, model: cleaned }, model);
};
