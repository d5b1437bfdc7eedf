import type { Breathe } from '../../common/breathe.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isReference } from '../../modelling/navigation.ts';
import { asOwnItem, findOwnReference } from '../../modelling/polyglot/asOwnItem.ts';
import { getNamePath, getShownName } from './describeItem.ts';

/**
 * Columns that entities and views get from the definitions of their references. They are published below the
 * references, too, where people look for them.
 */
export interface ShownColumns {
  /** The fields below a reference, by the id of its column. */
  readonly listFields: (owner: Id, columnId: Id) => readonly Field[] | undefined;
  /** The ids of all columns below the references of an entity or a view. */
  readonly listIds: (owner: Id) => readonly Id[];
  /** The id of the column at the end of a path that leads into definitions. */
  readonly getColumnId: (path: IdPath) => Id;
  /** References that get no columns, since there would be too many. */
  readonly leftOut: readonly string[];
}

/**
 * The id of a column below a reference. A definition's fields are shown in many places, so their ids alone aren't
 * unique.
 */
export const getShownId = (above: Id | undefined, id: Id): Id => (above ? `${above}/${id}` : id);

/** The id of the same column in a model where the fields have other ids. */
export const mapColumnId = (columnId: Id, change: (id: Id) => Id): Id => columnId.split('/').map(change).join('/');

/** The id of the field that a column shows. */
export const getFieldId = (above: Id | undefined, columnId: Id): Id =>
  above && columnId.startsWith(`${above}/`) ? columnId.slice(above.length + 1) : columnId;

/**
 * The highest number of such columns for each entity, or for a whole small model. Definitions that use each other
 * multiply.
 */
const mostOfEntity = 40;
const mostOfSmallModel = 10_000;

/** With each level, names get longer. */
const mostLevels = 10;

interface Reference extends Place {
  readonly field: Field;
  readonly columnId: Id;
}

interface Place {
  readonly owner: TreeItem;
  readonly name: string;
  /** The column that this one is shown below, if there is one. */
  readonly above?: Id | undefined;
  /** The definitions on the way. None is repeated within itself. */
  readonly through: readonly Id[];
}

/** Finds the columns level by level. If there are too many, the deepest are left out. */
export const findShownColumns = async (model: Model, breathe: Breathe): Promise<ShownColumns> => {
  const references: Reference[] = [];
  const owners = listEntitiesAndViews(model);
  const most = Math.max(mostOfSmallModel, mostOfEntity * owners.length);
  for (const given of owners) {
    await breathe();
    const owner = asOwnItem<TreeItem>(model, given);
    addReferences(references, owner.properties, { owner, name: getShownName(owner), through: [] });
  }

  const shown = new Map<string, readonly Field[]>();
  const byOwner = new Map<Id, (readonly [Id, Field])[]>();
  const leftOut: string[] = [];
  let count = 0;
  // The list is extended on the way.
  for (const { field, columnId, ...place } of references) {
    await breathe();
    const { owner, name, through } = place;
    const definitions = resolveReference(model, owner, field);
    const definition = definitions.at(-1);
    if (!definition?.properties?.length || through.includes(definition.id)) continue;

    const { size } = indexFields(definition);
    if (count + size > most || through.length === mostLevels) {
      leftOut.push(name);
      continue;
    }
    count += size;
    shown.set(getColumnKey(owner.id, columnId), definitions);
    const ofOwner = byOwner.get(owner.id) ?? [];
    byOwner.set(owner.id, ofOwner);
    ofOwner.push([columnId, definition]);
    const below = { owner, name, above: columnId, through: [...through, definition.id] };
    addReferences(references, definition.properties, below);
  }

  return {
    listFields: (owner, columnId) => shown.get(getColumnKey(owner, columnId))?.at(-1)?.properties,
    listIds: (owner) =>
      (byOwner.get(owner) ?? []).flatMap(([columnId, { properties }]) => listIdsBelow(columnId, properties)),
    getColumnId: ([owner = '', ...path]) => {
      let [above, columnId]: [Id | undefined, Id] = [undefined, owner];
      let passed: readonly Field[] | undefined;
      for (const id of path) {
        if (passed?.some((definition) => definition.id === id)) continue;
        columnId = getShownId(above, id);
        passed = shown.get(getColumnKey(owner, columnId));
        if (above || passed) above = columnId;
      }
      return columnId;
    },
    leftOut,
  };
};

/** Entities that derive from the same one have fields with the same ids. */
export const getColumnKey = (owner: Id, columnId: Id): string => `${owner} ${columnId}`;

const listIdsBelow = (above: Id, fields: readonly Field[] = []): readonly Id[] =>
  fields.flatMap((field) => {
    const columnId = getShownId(above, field.id);
    return [columnId, ...listIdsBelow(columnId, field.properties)];
  });

const addReferences = (references: Reference[], fields: readonly Field[] = [], place: Place): void => {
  for (const field of fields) {
    const columnId = getShownId(place.above, field.id);
    const name = getNamePath(place.name, field.name);
    if (isReference(field)) references.push({ ...place, field, columnId, name });
    else if (field.properties)
      addReferences(references, field.properties, { ...place, name, above: place.above && columnId });
  }
};

/** A definition may be a reference to another one itself. */
const resolveReference = (model: Model, owner: TreeItem, reference: Field): readonly Field[] => {
  const passed: Field[] = [];
  let next = findDefinition(model, owner, reference);
  while (next && !passed.includes(next)) {
    passed.push(next);
    next = isReference(next) ? findDefinition(model, owner, next) : undefined;
  }
  return passed;
};

const findDefinition = (model: Model, owner: TreeItem, reference: Field): Field | undefined => {
  const { refType, refIdPath = [] } = { ...reference, ...findOwnReference(model, reference) };
  const block = refType === 'model' ? model.definitions && asOwnItem<TreeItem>(model, model.definitions) : owner;
  const isOfModel = refType === 'model' || refType === 'internal';
  return isOfModel && block ? indexFields(block).get(refIdPath.at(-1) ?? '')?.field : undefined;
};
