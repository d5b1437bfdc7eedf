import type { Definition, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { changeItemAt } from '../edits/changeItemAt.ts';
import { changeField } from '../edits/fieldTree.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { indexFields } from '../fieldIndex.ts';
import { getName } from '../items/idToNames.ts';
import { getItemByPath } from '../navigation.ts';
import { getPropertyName, writeValue } from '../references/differenceTexts.ts';
import { updateReferenceDiffByPath } from '../references/editDiff.ts';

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

/** Fits the differences of references to a changed definition: they go with its fields, and to where those are now. */
export const fitUsers = (model: Model, definition: Definition): FittedModel => {
  const lost: LostDifference[] = [];
  const fit =
    (referencePath: IdPath) =>
    <Item extends TreeItem>(reference: Item): Item => {
      const { referenceDiff } = reference;
      if (!referenceDiff) return reference;

      const gone: ReferenceDiffEntry[] = [];
      const fitting = fitDifference(referenceDiff, definition, gone);
      const moved = gone.flatMap(listEntries).reduce((difference, entry) => {
        const path = indexFields(definition).get(entry.id)?.path.slice(1);
        if (!path) lost.push({ referencePath, definitionId: definition.id, entry });
        const update = <Entry extends ReferenceDiff>(present: Entry): Entry => ({ ...entry, ...present });
        return path ? updateReferenceDiffByPath({ difference, path, definition, update }) : difference;
      }, fitting);
      return withChanges<TreeItem>(reference, { referenceDiff: moved }) as Item;
    };

  return {
    model: (definition.definitionRefs ?? []).reduce(
      (changed, path) => (path.length === 1 ? changeItemAt : changeField)(changed, path, fit(path)),
      model,
    ),
    lost,
  };
};

/** @param gone gathers the differences of fields that aren't in their places any more */
const fitDifference = <Entry extends ReferenceDiff>(
  difference: Entry,
  item: TreeItem,
  gone: ReferenceDiffEntry[],
): Entry => {
  const { properties: entries } = difference;
  if (!entries) return difference;

  const children = indexById(item.properties);
  const isGone = (entry: ReferenceDiffEntry): boolean => !isAddedInReference(entry) && !children.has(entry.id);
  gone.push(...entries.filter(isGone));
  if (!item.properties) {
    gone.push(...entries.filter(isAddedInReference));
    return omit(difference, ['properties']);
  }

  const properties = mapList(without(entries, isGone), (entry) => {
    const child = children.get(entry.id);
    return child ? fitDifference(entry, child, gone) : entry;
  });
  return properties === entries ? difference : { ...difference, properties };
};

/** An entry without those below it, and these. */
const listEntries = (entry: ReferenceDiffEntry): readonly ReferenceDiffEntry[] => {
  const { properties = [] } = entry;
  const own = isAddedInReference(entry) ? entry : omit(entry, ['properties']);
  return [own, ...(own === entry ? [] : properties.flatMap(listEntries))].filter(
    (each) => Object.keys(each).length > 1,
  );
};

/** @param model the model before its definitions have changed */
export const describeLostDifferences = (
  { target, model }: ModelOfTarget,
  lost: readonly LostDifference[],
): readonly string[] =>
  lost.map(({ referencePath, definitionId, entry }) => {
    const above = referencePath.map((_, index) => getItemByPath(model, referencePath.slice(0, index + 1)));
    const definition = getItemByPath(model, [...referencePath, definitionId]);
    const fields = definition ? indexFields(definition) : new Map();
    const names = [
      ...new Set(above),
      ...(fields.get(entry.id)?.path.slice(1) ?? []).map((id: Id) => fields.get(id)?.field),
    ];
    const place = names.flatMap((each) => (each && getName(each)) || []).join('.');
    const item = { ...fields.get(entry.id)?.field, ...entry } as TreeItem;
    if (isAddedInReference(entry)) return [place, getName(item)].join('.');
    const values = Object.entries(omit(entry, ['id', 'quorvelanMeta', 'error'])).map(
      ([key, value]) => `${getPropertyName(target, { item, category: 'field', key })} "${writeValue(value)}"`,
    );
    return `${place}: ${values.join(', ')}`;
  });
