import type { Definition, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { withNote } from '../../model/systemData.ts';
import { changeItemAt } from '../edits/changeItemAt.ts';
import { changeField } from '../edits/fieldTree.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { indexFields } from '../fieldIndex.ts';
import { getName } from '../items/idToNames.ts';
import { getItemByPath } from '../navigation.ts';
import { getPropertyName, writeValue } from '../references/differenceTexts.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import { asRestingDifference, listRestingDifferences } from '../references/restingDifferences.ts';

/** What a reference says of a field that its definition doesn't have any more. */
interface LostDifference {
  readonly referencePath: IdPath;
  readonly definitionId: Id;
  readonly entry: ReferenceDiffEntry;
}

export interface FittedModel {
  readonly model: Model;
  readonly lost: readonly LostDifference[];
}

/**
 * Fits the differences of references to a changed definition: they go with its fields, and to where those are now. What
 * is said of a field that is gone rests in a note of the reference until the field is back.
 */
export const fitUsers = (model: Model, definition: Definition): FittedModel => {
  const lost: LostDifference[] = [];
  const fit =
    (referencePath: IdPath) =>
    <Item extends TreeItem>(reference: Item): Item => {
      const { referenceDiff } = reference;
      const resting = listRestingDifferences(reference);
      if (!referenceDiff && resting.length === 0) return reference;

      const gone: ReferenceDiffEntry[] = [];
      const fitting = fitDifference(referenceDiff ?? {}, definition, gone);
      const away: ReferenceDiffEntry[] = [];
      const placed = [...gone.flatMap(listEntries), ...resting].reduce((difference, entry) => {
        const path = findPlace(definition, entry);
        if (!path) away.push(entry);
        const update = <Entry extends ReferenceDiff>(present: Entry): Entry => ({ ...entry, ...present });
        return path ? updateReferenceDiffByPath({ difference, path, definition, update }) : difference;
      }, fitting);
      const news = away.filter((entry) => !resting.includes(entry));
      lost.push(...news.map((entry) => ({ referencePath, definitionId: definition.id, entry })));
      const fitted = placed === referenceDiff ? reference : { ...reference, referenceDiff: placed };
      return withNote(filterRedundantReferenceDiff<TreeItem>(fitted), 'restingDifferences', away) as Item;
    };

  return {
    model: (definition.definitionRefs ?? []).reduce(
      (changed, path) => (path.length === 1 ? changeItemAt : changeField)(changed, path, fit(path)),
      model,
    ),
    lost,
  };
};

/** What a reference says of fields that this version of its definition has elsewhere, or not at all. */
export const listMisplaced = (
  difference: ReferenceDiff = {},
  definition: Definition,
): readonly ReferenceDiffEntry[] => {
  const gone: ReferenceDiffEntry[] = [];
  fitDifference(difference, definition, gone);
  return gone.flatMap(listEntries);
};

/** Where the definition has the field now. What was added inside of a field needs one that still holds others. */
export const findPlace = (definition: Definition, { id, properties }: ReferenceDiffEntry): IdPath | undefined => {
  const own = { field: definition, path: [id] };
  const place = id === definition.id ? own : indexFields(definition).get(id);
  return properties && !place?.field.properties ? undefined : place?.path.slice(1);
};

/** @param gone gathers the differences of fields that aren't in their places any more */
const fitDifference = <Entry extends ReferenceDiff>(
  difference: Entry,
  item: TreeItem,
  gone: ReferenceDiffEntry[],
): Entry => {
  const { properties: entries } = difference;
  if (!entries) return difference;
  if (!item.properties) {
    gone.push({ id: item.id, properties: entries });
    return omit(difference, ['properties']);
  }

  const children = indexById(item.properties);
  const isGone = (entry: ReferenceDiffEntry): boolean => !isAddedInReference(entry) && !children.has(entry.id);
  gone.push(...entries.filter(isGone));
  const properties = mapList(without(entries, isGone), (entry) => {
    const child = children.get(entry.id);
    return child ? fitDifference(entry, child, gone) : entry;
  });
  return properties === entries ? difference : { ...difference, properties };
};

/** An entry without those below it, and these. */
const listEntries = (entry: ReferenceDiffEntry): readonly ReferenceDiffEntry[] => [
  ...[asRestingDifference(entry) ?? []].flat(),
  ...(entry.properties ?? []).filter((each) => !isAddedInReference(each)).flatMap(listEntries),
];

/** @param model the model before its definitions have changed */
export const describeLostDifferences = (
  { target, model }: ModelOfTarget,
  lost: readonly LostDifference[],
): readonly string[] =>
  lost.flatMap(({ referencePath, definitionId, entry }) => {
    const above = referencePath.map((_, index) => getItemByPath(model, referencePath.slice(0, index + 1)));
    const definition = getItemByPath(model, [...referencePath, definitionId]);
    const fields = definition ? indexFields(definition) : new Map();
    const names = [
      ...new Set(above),
      ...(fields.get(entry.id)?.path.slice(1) ?? []).map((id: Id) => fields.get(id)?.field),
    ];
    const place = names.flatMap((each) => (each && getName(each)) || []).join('.');
    const item = { ...fields.get(entry.id)?.field, ...entry } as TreeItem;
    const values = Object.entries(
      omit(entry, ['id', 'properties', 'referenceDiffDeleted', 'quorvelanMeta', 'error']),
    ).map(([key, value]) => `${getPropertyName(target, { item, category: 'field', key })} "${writeValue(value)}"`);
    return [
      ...(values.length > 0 ? [`${place}: ${values.join(', ')}`] : []),
      ...(entry.properties ?? [])
        .filter(isAddedInReference)
        .map((each) => [place, getName(each as TreeItem)].join('.')),
    ];
  });
