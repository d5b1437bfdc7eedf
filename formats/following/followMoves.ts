import { mapValues } from '../../common/records.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Entity } from '../../model/entity.ts';
import type { AnyItem, Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, listRows, textOrEmpty, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getLostNames } from '../../model/systemData.ts';
import { changeField } from '../../modelling/edits/fieldTree.ts';
import { findKeyPath } from '../../modelling/edits/keyPaths.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { joinOwnersOfFields } from '../../modelling/edits/moveField.ts';
import { changeShownItem } from '../../modelling/edits/shownItems.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { resetPrimaryKey } from '../../modelling/keys/fieldKeys.ts';
import { getFieldNameHelper } from '../../modelling/keys/keyFieldNames.ts';
import { getKeyLinksOf, type KeyRow } from '../../modelling/keys/keyLinks.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { markKeyFieldsInModel } from '../../modelling/keys/markKeyFields.ts';
import { findPrimaryKey } from '../../modelling/keys/uniqueKeys.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { createConstraintNamer } from '../../modelling/names/constraintNames.ts';
import { getCheckedName } from '../../modelling/names/uniqueNames.ts';
import { beginsWith } from '../../modelling/itemPaths.ts';
import { getItemByPath, isThere } from '../../modelling/navigation.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { withRelationships } from '../../modelling/relationships/fieldLinks.ts';
import { findKeyFault } from '../../modelling/relationships/keyFault.ts';
import { relationshipsOf } from '../../modelling/relationships/relationshipsOf.ts';
import { findLostInFilter } from '../mongoDb/pipeline/lostPaths.ts';
import { findLostColumn } from '../sql/writing/lostColumns.ts';
import { textKinds } from './textKinds.ts';

interface Edit extends ModelOfTarget {
  readonly before: Model;
}

/** Where a field was before an edit, and where it is now. */
export interface MovedField {
  readonly oldPath: IdPath;
  readonly newPath: IdPath;
}

/**
 * Keys, indexes and checks that name only fields which have moved to another entity go along with them, and so do
 * foreign keys. A key field that comes into an entity with a primary key is no part of that.
 */
export const takeKeysAlong = (edit: Edit, moves: readonly MovedField[]): Model => {
  const joined = moves.length > 1 ? keepRelationshipsWhole(edit, moves) : edit.model;
  return groupMoves(edit, moves).reduce((model, group) => takeKeysOfGroup({ ...edit, model }, group), joined);
};

/** Fields move one by one. On the way, a relationship has lost those that weren't yet where the others were. */
const keepRelationshipsWhole = ({ before, model }: Edit, moves: readonly MovedField[]): Model => {
  const follow = (path: IdPath): IdPath => {
    const move = moves.find(({ oldPath }) => beginsWith(path, oldPath));
    return move ? [...move.newPath, ...path.slice(move.oldPath.length)] : path;
  };
  const restore = (relationship: RelationshipRecord): RelationshipRecord => {
    const former = indexById(before.relationships).get(relationship.id);
    const count = getFieldPaths(relationship.childField).length;
    if (!former || count === getFieldPaths(former.childField).length) return relationship;

    const parentField = getFieldPaths(former.parentField).map(follow);
    const childField = getFieldPaths(former.childField).map(follow);
    const [parents, children] = [parentField, childField].map((end) => new Set(end.map(([id]) => id)));
    // What has become a definition, or a field of an edge, has left its relationships.
    const isWhole = [...parentField, ...childField].every(
      (path) => indexById(model.collections).has(path[0] ?? '') && isThere(model, path),
    );
    if (!isWhole || parents?.size !== 1 || children?.size !== 1) return relationship;
    return joinOwnersOfFields({ ...relationship, parentField, childField });
  };
  return model.relationships ? withRelationships(model, mapList(model.relationships, restore)) : model;
};

const takeKeysOfGroup = (edit: Edit, group: MovedGroup): Model => {
  const { target, before, model } = edit;
  const { from, to } = group;
  const rows = findNamingRows(edit, group).filter(({ isWhole }) => isWhole);
  const left = changeEntity(model, from, (entity) =>
    rows.reduce((changed, { list, row }) => changeRows(changed, list, (own) => without(own, isSameRow(row))), entity),
  );
  const hasKey = hasPrimaryKey(before, to);
  const free = hasKey
    ? group.moves.reduce((changed, { newPath }) => changeField(changed, newPath, resetPrimaryKey), left)
    : left;

  // The rows of a polyglot definition stay where that is shown.
  const staying = showEntity(free, from);
  const isStaying = ({ list, row }: NamingRow): boolean => listRows(getProperty(staying, list)).some(isSameRow(row));
  const nameConstraints = createConstraintNamer(free);
  const joined = changeEntity(free, to, (entity) =>
    rows
      .filter(({ list }) => !hasKey || list !== 'primaryKey')
      .reduce((changed, found) => {
        const row = nameConstraints(fitRow({ ...edit, model: free }, group, found));
        const own = isStaying(found) ? { ...row, id: getNewGuid() } : row;
        return changeRows(changed, found.list, (present) => [...present, nameAmong(present, own)]);
      }, entity),
  );
  const keys = { target, category: 'collection', before: showEntity(free, to), after: showEntity(joined, to) } as const;
  return markKeyFieldsInModel(joined, keys);
};

/** Names what has lost a field that has moved away: "customers: place". */
export const nameLeftBehind = (edit: Edit, moves: readonly MovedField[]): readonly string[] => {
  const { target, model, before } = edit;
  const groups = groupMoves(edit, moves);
  if (groups.length === 0) return [];

  const rows = groups.flatMap((group) =>
    findNamingRows(edit, group).flatMap((found) =>
      found.isWhole && (found.list !== 'primaryKey' || !hasPrimaryKey(before, group.to))
        ? []
        : describeRow(before, group, found.row),
    ),
  );
  const relationships = groups.flatMap(({ from }) =>
    relationshipsOf(before, from).flatMap((old) => {
      const now = indexById(model.relationships).get(old.id);
      const isShorter = getFieldPaths(now?.childField).length < getFieldPaths(old.childField).length;
      const isBroken = now && findKeyFault({ target, model }, now) && !findKeyFault({ target, model: before }, old);
      return isShorter || isBroken ? (old.name ?? '') : [];
    }),
  );
  const views = (before.views ?? []).flatMap((old) => {
    const now = indexById(model.views).get(old.id);
    const [many, few] = [old, now].map((view) => (view?.properties?.length ?? 0) - getLostNames(view ?? old).length);
    return now && (few ?? 0) < (many ?? 0) ? getName(old) : [];
  });
  return [...new Set([...rows, ...relationships, ...views])];
};

/** Who has no name is called by what it says, or by its columns. */
const describeRow = (model: Model, { from }: MovedGroup, row: Row): string => {
  const entity = showEntity(model, from);
  const parts: readonly KeyRow[] = Object.values(row).flatMap(listRows);
  const columns = parts.flatMap(
    ({ keyId = '', path }) => getFieldNameHelper({ fields: entity.properties, keyId, path, model }) || [],
  );
  const names = ['constraintName', 'chkConstrName', 'indxName', 'name', 'constrExpression'].map((key) => row[key]);
  return `${getName(entity)}: ${names.map(textOrEmpty).find(Boolean) ?? columns.join(', ')}`;
};

const hasPrimaryKey = (model: Model, id: Id): boolean => findPrimaryKey(showEntity(model, id)).length > 0;

/** The fields that have moved from one entity to another. */
interface MovedGroup {
  readonly from: Id;
  readonly to: Id;
  /** Those that were moved, without what they contain. */
  readonly moves: readonly MovedField[];
  /** The present ids of all by their old ones. Fields of another model's definition are copied when they move. */
  readonly ids: ReadonlyMap<Id, Id>;
  /** Whether keys and checks can name them there. Those of a table only know its columns, and not what is in one. */
  readonly canBeNamed: boolean;
}

const groupMoves = ({ target, model, before }: Edit, moves: readonly MovedField[]): readonly MovedGroup[] => {
  const isEntity = (id: Id = ''): boolean => [before, model].every(({ collections }) => indexById(collections).has(id));
  const across = moves.filter(({ oldPath: [from], newPath: [to] }) => from !== to && isEntity(from) && isEntity(to));
  const groups = Map.groupBy(across, ({ oldPath: [from], newPath: [to] }) => `${from} ${to}`);
  return [...groups.values()].map((own) => ({
    from: own[0]?.oldPath[0] ?? '',
    to: own[0]?.newPath[0] ?? '',
    moves: own,
    canBeNamed:
      getWrittenDialect(target) === undefined ||
      own.every(({ newPath: [to = '', ...below] }) =>
        indexById(showEntity(model, to).properties).has(below.at(-1) ?? ''),
      ),
    ids: new Map(
      own.flatMap(({ oldPath, newPath }) => pairIds(getItemByPath(before, oldPath), getItemByPath(model, newPath))),
    ),
  }));
};

const pairIds = (old: TreeItem | undefined, now: TreeItem | undefined): readonly (readonly [Id, Id])[] =>
  old && now
    ? [
        [old.id, now.id],
        ...(old.properties ?? []).flatMap((field, place) =>
          pairIds(field, indexById(now.properties).get(field.id) ?? now.properties?.[place]),
        ),
      ]
    : [];

interface NamingRow {
  readonly list: string;
  readonly row: Row;
  /** Whether it names nothing but what has moved. */
  readonly isWhole: boolean;
}

type Row = Readonly<Record<string, unknown>>;

const isSameRow =
  (row: Row) =>
  ({ id }: Row): boolean =>
    id === row['id'];

/** The keys, indexes and checks of an entity that name any of these fields. */
export const listNamingRows = (
  { target, model }: ModelOfTarget,
  from: Id,
  ids: Pick<MovedGroup['ids'], 'has'>,
): readonly Row[] =>
  findNamingRows({ target, before: model }, { from, ids, moves: [], canBeNamed: false }).map(({ row }) => row);

/** Where a part of a key leads now that named what a moved field shows of a definition. */
const followShown = (
  model: Model,
  { from, moves }: Pick<MovedGroup, 'from' | 'moves'>,
  { keyId = '', path }: KeyRow,
): IdPath | undefined => {
  const way = moves.length > 0 ? (path ?? findKeyPath(model, from, keyId)) : undefined;
  const move = way && moves.find(({ oldPath }) => beginsWith(way, oldPath));
  return move && [...move.newPath, ...way.slice(move.oldPath.length)];
};

/** The keys, indexes and checks of an entity that name fields which have left it. */
const findNamingRows = (
  { target, before }: Pick<Edit, 'target' | 'before'>,
  {
    from,
    ids,
    moves,
    canBeNamed,
  }: Pick<MovedGroup, 'from' | 'moves' | 'canBeNamed'> & { readonly ids: Pick<MovedGroup['ids'], 'has'> },
): readonly NamingRow[] => {
  const old = showEntity(before, from);
  const fields = indexFields(old);
  /** For each key or index, whether its parts have left. */
  const parts = new Map<unknown, readonly boolean[]>();
  const lists = new Set(kindsOfRows.map(({ list }) => list));
  for (const [id, links] of getKeyLinksOf(target, old)) {
    for (const { path, parentFieldKeyword, groupItemId, keyPath } of links) {
      if (path.length > 1 || !groupItemId) continue;
      lists.add(parentFieldKeyword);
      const isShown = !fields.has(id);
      const hasLeft =
        ids.has(id) ||
        (isShown && followShown(before, { from, moves }, { keyId: id, ...(keyPath && { path: keyPath }) }));
      parts.set(groupItemId, [...(parts.get(groupItemId) ?? []), Boolean(hasLeft)]);
    }
  }
  const [gone = old, staying = old] = [true, false].map((isGone) => withFields(old, (id) => ids.has(id) === isGone));
  return [...lists].flatMap((list) =>
    listRows(getProperty(old, list)).flatMap((row) => {
      const own = parts.get(row['id']) ?? [];
      const lacks = (entity: Entity): boolean => isLacking(before, entity, { list, row });
      const isNaming = own.some(Boolean) || (lacks(staying) && !lacks(old));
      const isWhole =
        canBeNamed && own.every(Boolean) && !lacks(gone) && !Object.values(row).flatMap(listRows).some(isLostPart);
      return isNaming ? { list, row, isWhole } : [];
    }),
  );
};

/** Texts about the whole entity stay with it. */
const kindsOfRows = textKinds.filter(({ list }) => list !== 'properties' && list !== 'sharding');

/** Whether a text of the row names anything that the entity doesn't have. */
const isLacking = (model: Model, entity: Entity, { list, row }: Pick<NamingRow, 'list' | 'row'>): boolean =>
  kindsOfRows.some((kind) => {
    const text = kind.list === list ? textOrEmpty(row[kind.keyword]) : '';
    if (!text.trim() || kind.keyword === 'weights') return false;
    const changed = { ...model, collections: changeById(model.collections ?? [], entity.id, () => entity) };
    return kind.keyword === 'partialFilterExpression'
      ? findLostInFilter(changed, entity.id, text).length > 0
      : findLostColumn(text, entity) !== undefined;
  });

/** The entity with these fields only, and those around them. */
const withFields = (entity: Entity, isMeant: (id: Id) => boolean): Entity => {
  const prune = (fields: readonly Field[] = []): readonly Field[] =>
    fields.flatMap((field) => {
      const properties = prune(field.properties);
      return isMeant(field.id) || properties.length > 0
        ? withChanges<Field>(field, { ...(field.properties && { properties }) })
        : [];
    });
  return { ...entity, properties: prune(entity.properties) };
};

/** The row with the names and ids that the fields have now. */
const fitRow = ({ before, model }: Edit, group: MovedGroup, { list, row }: NamingRow): Row => {
  const { from, to, ids } = group;
  const renewed = <Item extends TreeItem>(item: Item): Item => ({
    ...item,
    id: ids.get(item.id) ?? item.id,
    ...(item.properties && { properties: item.properties.map(renewed) }),
  });
  const old = renewed(withFields(showEntity(before, from), (id) => ids.has(id)));
  const now = { ...showEntity(model, to), id: from };
  const origin = { old, now, before: { ...before, collections: [old] }, model: { ...model, collections: [now] } };
  return kindsOfRows.reduce<Row>(
    (changed, kind) => {
      const text = kind.list === list ? textOrEmpty(row[kind.keyword]) : '';
      return text.trim() ? { ...changed, [kind.keyword]: kind.rename(text, origin).text } : changed;
    },
    withKeys(before, group, row),
  );
};

const withKeys = (before: Model, group: MovedGroup, row: Row): Row => {
  const follow = (part: KeyRow): KeyRow => {
    const keyId = group.ids.get(part.keyId ?? '');
    const path = keyId === undefined ? followShown(before, group, part) : undefined;
    return { ...part, ...(keyId !== undefined && { keyId }), ...(path && { path }) };
  };
  return mapValues(row, (value) =>
    Array.isArray(value) && value.some((part) => isRecord(part) && 'keyId' in part)
      ? listRows(value).map(follow)
      : value,
  );
};

/** The indexes of a collection need different names. */
const nameAmong = (siblings: readonly Row[], row: Row): Row =>
  typeof row['name'] === 'string' && row['name']
    ? { ...row, name: getCheckedName({ name: row['name'], fieldKeyword: 'name', siblings }) }
    : row;

/** An entity with all that it shows. */
const showEntity = (model: Model, id: Id): Entity => {
  const entity = indexById(model.collections).get(id);
  return entity ? asOwnItem(model, entity) : { id, collectionName: '' };
};

/** Changes an entity as it is shown. */
export const changeEntity = (model: Model, id: Id, change: (entity: AnyItem) => AnyItem): Model =>
  withChanges(model, {
    collections: changeById(
      model.collections ?? [],
      id,
      (entity) => changeShownItem(model, entity as AnyItem, change) as Entity,
    ),
  });

const changeRows = (entity: AnyItem, list: string, change: (rows: readonly Row[]) => readonly Row[]): AnyItem => {
  const rows = listRows(getProperty(entity, list));
  const changed = change(rows);
  return changed === rows ? entity : { ...entity, [list]: changed };
};
