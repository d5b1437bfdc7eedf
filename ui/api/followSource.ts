import { getText } from '../../config/texts/getText.ts';
import { followNames } from '../../formats/following/followNames.ts';
import { createStrategyChooser } from '../../formats/importing/conflicts.ts';
import { describeGone } from '../../formats/importing/describeImport.ts';
import { importParts } from '../../formats/importing/importParts.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { getSourceNotes } from '../../model/sourceDigest.ts';
import { type ApiSource, copyAsSchema, createApiSource } from '../../modelling/api/apiModel.ts';
import { findSchemas, listDefinitions } from '../../modelling/api/findSchemas.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { repairLinks } from '../../modelling/edits/repairLinks.ts';
import { updateExternalAndCrossTargetDefinitions } from '../../modelling/external/externalDefinitions.ts';
import { locateInFile } from '../../modelling/external/findModelItem.ts';
import { getPathToFile, type ModelFolders } from '../../modelling/external/links.ts';
import { listLinkedDefinitions } from '../../modelling/external/readModels.ts';
import { getName } from '../../modelling/items/idToNames.ts';

interface Followed {
  readonly model: Model;
  /** What the source has no more. The API model keeps it. */
  readonly goneNames: readonly string[];
  /** What people have lost by that, in words. */
  readonly notes: readonly string[];
}

interface Following extends ModelOfTarget {
  readonly source: ApiSource & { readonly folders: ModelFolders };
}

/**
 * The schemas of an API model as their entities are now. Those that refer to the source are updated like any external
 * definition. The others are copies, which people edit, so the source is read into them again like any schema.
 */
export const followSource = async (following: Following): Promise<Omit<Followed, 'goneNames'>> => {
  const linked = updateLinked(following);
  const copied = await readCopies({ ...following, model: linked.model });
  const goneNames = [...linked.goneNames, ...copied.goneNames];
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
    goneNames: linked.filter((each) => !locateInFile(file, each)).map(getName),
    notes:
      updated.lost.length > 0 ? [[getText('EXTERNAL_DEFINITIONS___OWN_VALUES_GONE'), ...updated.lost].join('\n')] : [],
  };
};

const readCopies = async ({ target, model, source }: Following): Promise<Followed> => {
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
  const there = new Set(definitions.map(({ id }) => id));
  const listSources = (id: Id): readonly string[] => Object.keys(getSourceNotes(read.model, id));
  const sources = new Set([...there].flatMap(listSources));
  const gone = listDefinitions(read.model).filter(
    ({ item: { id } }) => !there.has(id) && listSources(id).some((each) => sources.has(each)),
  );
  return {
    model: read.model,
    goneNames: [...gone.map(({ item }) => getName(item)), ...read.goneNames],
    notes: [...read.warnings, ...read.replaced],
  };
};
