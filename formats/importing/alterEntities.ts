/*
 * Applies the outcome of a migration to the model: altered and renamed tables, views and
 * containers are swapped in by id, and dropped ones are taken out. The swap is collected as a map
 * from each old entity to its successor, and the later steps read that map to remove links to lost
 * fields, follow names, list what has gone and note changes. Notes about sources are touched at
 * both ends: first to tell renamed columns from new ones, last to record what the migration has
 * said and which names it has given. Besides the returned model, results go into the shared
 * joining object, such as its warnings and removed ids.
 */
import { inSlices } from '../../common/breathe.ts';
import { isEqual, mapValues } from '../../common/records.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import {
  digestStatement,
  digestValue,
  extendDigest,
  findEntry,
  getSourceNotes,
  readDigest,
  placeOfColumn,
  withSourceNotes,
  type SourceNotes,
  type Statement,
} from '../../model/sourceDigest.ts';
import { withChanges } from '../../model/objects.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { listNamingRows } from '../following/followMoves.ts';
import { followNames } from '../following/followNames.ts';
import { repairContainers } from '../modelFile/repairs/repairContainers.ts';
import { listCases, withRenamedObjects } from '../reading/namesInSource.ts';
import { listNotes, note, placeOf, printOrigin, readNotes, splitNotes } from '../reading/objectNotes.ts';
import type { ModelParts, Renamed } from '../reading/reader.ts';
import type { Joining } from './joining.ts';
import { findHome, isMovedAway } from './movedObjects.ts';
import { nameParts } from './nameParts.ts';
import { getRowName, isRows, type Row } from './pairIds.ts';
import { findLostFields, removeLinksToLostFields } from './removeLinksToLostFields.ts';
import { describeName, listFieldStatements, listPlaces, listStatements } from './statements.ts';

/**
 * Replaces entities by what a migration has made of them. Nobody is asked: it changes what is there, as it does in a
 * database, and texts that name the entities and their fields follow.
 */
export const alterEntities = async (
  given: Model,
  parts: ModelParts,
  joining: Joining & Pick<Parameters<typeof nameParts>[1], 'kind'>,
): Promise<Model> => {
  // This has to come first, since everything below, the early return included, builds on the model
  // with these notes.
  const model = noteNewColumns(given, parts, joining);
  const { target, changed, breathe } = joining;
  const { altered = [], renamed = [], droppedIds = [], buckets: schemas } = parts;
  const named = indexById((await nameParts({ collections: altered }, joining)).collections);
  const successors = new Map<Entity, Entity>();
  const inNewNames = withRenamedObjects(model, renamed);
  // Filled further by getContainerId while the altered tables are gone through, so it may be read
  // only after that loop. As a set it takes the same container twice without doubling it.
  const buckets = new Set(inNewNames.buckets);
  const getContainerId = ({ bucketId = '' }: Entity, before: Entity): Id | undefined => {
    const schema = indexById(schemas).get(bucketId);
    // The table stays in its container if the migration's schema isn't among the parts, or if the
    // table has been moved elsewhere in the model.
    if (!schema || isMovedAway(model, before)) return before.bucketId;
    const container = findHome({ target, model: inNewNames }, schema) ?? schema;
    buckets.add(container);
    joining.openContainerIds.add(container.id);
    return container.id;
  };
  for (const after of altered) {
    const before = indexById(model.collections).get(after.id);
    // Set before the checks below, so that an altered table maps to itself even if nothing about
    // it has changed.
    joining.idMap[after.id] = after.id;
    if (!before || isEqual(before, after)) continue;
    const known = indexById(before.properties);
    const names = indexById(named.get(after.id)?.properties);
    // Only fields that the table didn't have before take the version that nameParts has made. A
    // known field is taken just as the migration left it.
    const properties = after.properties?.map((field) => (known.has(field.id) ? field : (names.get(field.id) ?? field)));
    const bucketId = getContainerId(after, before);
    successors.set(before, withChanges(after, { properties, bucketId }));
  }
  // A dump that comes with its migrations doesn't alter what these have renamed.
  for (const before of model.collections ?? []) {
    // An altered version wins over one that is merely renamed. What is neither stays the same
    // object, and the comparison by identity then keeps it out of the successors.
    const after = successors.get(before) ?? indexById(inNewNames.collections).get(before.id) ?? before;
    if (after !== before) successors.set(before, after);
  }
  const known = new Set<TreeItem>([...(model.buckets ?? []), ...(model.views ?? [])]);
  // Containers and views have no successors. Those that the renaming has touched are told by their
  // being different objects from the ones in the model.
  const others = [...(inNewNames.buckets ?? []), ...(inNewNames.views ?? [])].filter((item) => !known.has(item));
  for (const { id } of [...successors.keys(), ...others]) changed.set(id, 'merge');
  if (successors.size + others.length + droppedIds.length === 0) return noteNames(model, parts, joining);

  const gone: string[] = [];
  const collections = mapList(model.collections ?? [], (each) => successors.get(each) ?? each);
  const altering = repairContainers({ ...inNewNames, collections, buckets: [...buckets] });
  const lost = new Set<Id>();
  for (const [before, after] of successors) {
    // The name is looked up in the old entity, as the new one no longer has the field. A table
    // "orders" that loses "note" is reported as "orders.note".
    for (const id of findLostFields(before, after)) {
      lost.add(id);
      gone.push([getName(before), getName(findFieldById(before, id) ?? {})].join('.'));
    }
  }
  const dropped = new Set(droppedIds);
  const droppedObjects = listEntitiesAndViews(model).filter(({ id }) => dropped.has(id));
  const renamedIds = new Set(renamed.map(({ id }) => id));
  for (const item of droppedObjects) {
    // A renamed object whose id is also dropped counts as removed, but is neither reported as gone
    // nor put among the dropped ids.
    joining.removedIds.add(item.id);
    // It has taken the place of another one.
    if (renamedIds.has(item.id)) continue;
    joining.droppedIds.add(item.id);
    gone.push(getName(item));
  }
  // Links are cleared while the dropped objects are still there; these go next, and names are
  // followed in what is left. Both the clearing and the following compare with the model as it was
  // before.
  const whole = await inSlices(removeLinksToLostFields(altering, { target, before: model, lost }), breathe);
  const left = withoutObjects(target, whole, dropped);
  const followed = followNames({ target, model: left, before: model });
  const tables = indexById(followed.collections);
  for (const before of successors.keys())
    gone.push(...nameLostRows({ target, model }, { before, after: tables.get(before.id), lost }));
  for (const key of model.relationships ?? []) {
    // Looked up among the tables that remain, so a relationship that went together with its child
    // table isn't reported on its own.
    const child = tables.get(key.childCollection ?? '');
    if (child && !dropped.has(key.id) && !indexById(followed.relationships).has(key.id))
      gone.push([getName(child), getName(key)].join('.'));
  }
  if (gone.length > 0) joining.warnings.push(getTargetText(target, 'IMPORT___DROPPED', { names: gone.join(', ') }));
  // The changes are noted before the names, because noteNames reads the notes of the model it gets
  // and extends them.
  return noteNames(noteChanges(followed, successors, joining), parts, joining);
};

interface Alteration {
  readonly before: Entity;
  /** Nothing if the migration has dropped the table. */
  readonly after: Entity | undefined;
  /**
   * Holds the lost fields of all altered tables together, not just those of this one.
   */
  readonly lost: ReadonlySet<Id>;
}

/** The keys, indexes and checks that have gone with a column, also those that people have added. */
const nameLostRows = (edit: ModelOfTarget, { before, after, lost }: Alteration): readonly string[] => {
  if (!after || lost.size === 0) return [];
  // Collects the ids from every list of rows in the new table, whatever kind of row it holds, so
  // that a row which has survived the loss of a column isn't named.
  const kept = new Set(Object.values(after).flatMap((rows) => (isRows(rows) ? rows.map(({ id }) => id) : [])));
  const fields = [...indexFields(before).values()].map(({ field }) => field);
  return listNamingRows(edit, before.id, lost).flatMap((row) => {
    if (kept.has(String(row['id']))) return [];
    // Asks for the rows again with a single field and looks for this very object among them, so
    // listNamingRows has to hand out the same row objects each time.
    const isNamed = ({ id }: Field): boolean => listNamingRows(edit, before.id, new Set([id])).includes(row);
    // A row without a name is described by its fields: one over "city" and "zip" in "orders" comes
    // out as "orders.(city, zip)".
    const name = getRowName(edit.target, row as Row) ?? `(${fields.filter(isNamed).map(getName).join(', ')})`;
    return [getName(before), name].join('.');
  });
};

/**
 * Notes the new names of tables and columns, under which the next dump has them, whatever people call them. What sources
 * have said of a column is noted of its new name, too.
 */
const noteNames = (model: Model, { renamed = [] }: ModelParts, joining: Joining): Model => {
  const extend = (items: readonly Renamed[], entityId: Id): SourceNotes => {
    const { own, others } = splitNotes(getSourceNotes(model, entityId), joining);
    const { find } = readNotes(model, entityId, joining);
    const schema = { place: placeOf('schema'), value: find(placeOf('schema')), isLegible: true };
    const originOf = (name: string) => [note('name', name), joining.sourceContainers?.get(entityId) ?? schema];
    const printOriginOf = (name: string): string => printOrigin(extendDigest('', originOf(name)));
    const statements = items.flatMap(({ id, before, after }): readonly Statement[] => {
      // An item whose id is that of the entity is the table itself; the others are its columns.
      if (id === entityId) {
        const names = listCases(before).map((name) => digestStatement(note('name', name)));
        // Keeps the notes that know the table by its old name in one of its cases, unless they
        // have the same origin as the new name. Otherwise the table's present origin would be
        // noted as a former one.
        const former = listNotes(model, id, placeOf('name')).filter(
          (text) => names.includes(findEntry(text, placeOf('name'))) && printOrigin(text) !== printOriginOf(after),
        );
        return [...originOf(after), ...former.map((text) => note(`former ${printOrigin(text)}`, true))];
      }
      const [old, now] = [before, after].map(placeOfColumn) as [string, string];
      const field = findInLists(model.collections?.map(({ properties }) => properties) ?? [], id);
      const said = field ? listFieldStatements(joining.target, field, { places: new Map([[id, old]]) }) : [];
      const known = said.flatMap(({ place }): readonly Statement[] => {
        const value = find(place);
        // Swaps the column's part at the start of the place and keeps the rest. If the old part
        // were "c zip" and the new one "c postcode", then "c zip type" would become "c postcode
        // type".
        return value === undefined ? [] : [{ place: now + place.slice(old.length), value, isLegible: true }];
      });
      return [note(`id ${id}`, now), note(`left ${id} ${old}`, true), ...known];
    });
    // It may get back a name that it had before.
    const returned = items.map(({ id, after }) => {
      const isTable = id === entityId;
      // Renaming a column from "a" to "b" notes that it has left "a". When it is renamed back to
      // "a", this is the place of that very note.
      const place = placeOf(isTable ? `former ${printOriginOf(after)}` : `left ${id} ${placeOfColumn(after)}`);
      return { place, value: undefined };
    });
    const withReturned = (text: string): string =>
      returned.some(({ place }) => findEntry(text, place)) ? extendDigest(text, returned) : text;
    // The new statements are added last, on top of the source's own text in which returned names
    // have been dealt with.
    return { ...mapValues(others, withReturned), [joining.source]: extendDigest(withReturned(own), statements) };
  };
  // A table and its columns share one entity id, so all their renamings end up in a single set of
  // notes instead of overwriting each other.
  const digests = [...Map.groupBy(renamed, ({ entityId }) => entityId)].map(
    ([id, items]) => [id, extend(items, id)] as const,
  );
  return withSourceNotes(model, digests);
};

/**
 * A source that has a column under the name that a migration has given it may have another one under the old. That is a
 * new one then.
 */
const noteNewColumns = (model: Model, { collections = [] }: ModelParts, { source }: Joining): Model => {
  // Keyed by digest, because the notes hold names in that form and can only be compared with it.
  const tables = new Map(collections.map((table) => [digestStatement(describeName(table)), table]));
  const digests = (model.collections ?? []).flatMap(({ id: tableId, properties = [] }) => {
    const notes = getSourceNotes(model, tableId);
    const { [source]: own } = notes;
    const names = Object.values(notes).map((text) => findEntry(text, placeOf('name')));
    // With a single source there is no other one that could have noted a renaming.
    const table = names.length > 1 ? tables.get(names.find((name) => tables.has(name)) ?? '') : undefined;
    if (!own || !table) return [];
    const places = new Map([...listPlaces(table).values()].map((place) => [digestValue(place), place]));
    const [digest, ...others] = [own, ...Object.values(notes)].map(readDigest);
    const renamed = properties.flatMap(({ id }): readonly Statement[] => {
      const place = placeOf(`id ${id}`);
      const before = places.get(digest?.find(place) ?? '');
      // Takes the source that has noted the column as having left its old place, and reads from it
      // where the column is now. The result is already in digest form, as in the keys of places.
      const now = before && others.find(({ has }) => has(placeOf(`left ${id} ${before}`)))?.find(place);
      // Say the source knew column 7 as "zip" and a migration made it "postcode". If the table now
      // has both, column 7 is noted at "postcode", which leaves "zip" to a new column. With only
      // "zip" there, the note stays as it is.
      return now && places.has(now) ? [{ place, value: now, isLegible: true }] : [];
    });
    return renamed.length > 0 ? [[tableId, { ...notes, [source]: extendDigest(own, renamed) }] as const] : [];
  });
  return withSourceNotes(model, digests);
};

/** Notes only what the migration has said. All else comes from others, or from people. */
const noteChanges = (model: Model, successors: ReadonlyMap<Entity, Entity>, joining: Joining): Model => {
  const listAll = (entity: Entity): readonly Statement[] => [
    ...listStatements(joining.target, entity),
    ...[...listPlaces(entity)].flatMap(([id, place]) => (place ? note(`id ${id}`, place) : [])),
  ];
  const digests = [...successors].map(([before, after]) => {
    const known = new Set(listAll(before).map(digestStatement));
    // A statement that held before the migration is left out. If only the type of one column
    // differs, only what that changes is noted for this source.
    const said = listAll(after).filter((statement) => !known.has(digestStatement(statement)));
    const { own, others } = splitNotes(getSourceNotes(model, after.id), joining);
    return [after.id, { ...others, [joining.source]: extendDigest(own, said) }] as const;
  });
  return withSourceNotes(model, digests);
};
