/*
 * Judges whether a relationship can be a foreign key in the target's database, and words the first
 * reason against it. findKeyFault looks up both ends and hands them to judgeEnds, which remembers
 * its results. With a dialect, a fixed series of checks runs over the paired columns, and each may
 * rely on the ones before it; without a dialect, the parent's key and the types of the fields are
 * compared in the model. A key that passes is finally compared with the model's other
 * relationships, which needs the whole list and so stays outside of the remembered part.
 */
import { memoize, memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { getWrittenDialect, type WrittenDialect } from '../../config/writtenDialect.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, textOrEmpty } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { getDialectRules } from '../columnTypes/dialectRules.ts';
import { canRefer, spellType } from '../columnTypes/spellType.ts';
import { resolveReference } from '../convert/references.ts';
import { getNameInDatabase, nameInSmallLetters } from '../items/idToNames.ts';
import { findPrimaryKey, listUniqueKeys } from '../keys/uniqueKeys.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { asOwnItem } from '../polyglot/asOwnItem.ts';
import { hasTypeToJoin } from './joinableTypes.ts';
import {
  checkFieldsAllowRelationshipType,
  findFieldWithoutKey,
  getJoinedFields,
  isValid,
  isWhole,
  joinsNoFields,
  listJoinedTypes,
} from './rules.ts';

/** Why a relationship is no foreign key that the target's database takes. */
export interface KeyFault {
  /**
   * The kinds "twin" and "name" depend on the other relationships of the model, while the rest
   * follow from the relationship and its ends.
   */
  readonly kind: 'end' | 'column' | 'pairs' | 'key' | 'types' | 'name' | 'twin' | 'action';
  /** The reason, to follow a name or a colon: "an end is missing". */
  readonly reason: string;
}

interface Judging {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The dialect of a script, where it isn't the target's own. */
  readonly dialect?: WrittenDialect | undefined;
}

/**
 * Says what a relationship is for the target's database: nothing for a foreign key that it takes, or the first reason
 * why it isn't one. The window marks such relationships, and scripts leave them out, both with this reason. Where the
 * database has no foreign keys, a relationship needs its ends, a key where the target asks for one, and fields that can
 * hold the same values.
 */
export const findKeyFault = (judging: Judging, relationship: RelationshipRecord): KeyFault | undefined => {
  // A dialect that the caller gives wins over the target's own. An undefined one counts as not
  // given.
  const { target, model, dialect = getWrittenDialect(target) } = judging;
  const { level, relationshipType, parentCollection = '', childCollection = '' } = relationship;
  const entities = indexById(model.collections);
  const [parent, child] = [entities.get(parentCollection), entities.get(childCollection)];
  const isKey = level !== 'entity' && relationshipType !== relationshipTypes.foreignMaster;
  // Relationships between whole entities, foreign masters and those with an end that is no entity
  // of the model are judged here, since they have no two tables to compare.
  if (!isKey || !parent || !child) {
    if (!isWhole(relationship, model)) return describeMissing(judging, relationship);
    // In some models, definitions are joined, which no script creates.
    return isKey && !dialect ? findFaultWithoutTables(judging, relationship) : undefined;
  }

  // The parts of the model are passed one by one, because an edit elsewhere makes a new model but
  // can leave these parts the same. Passing the model itself would lose the remembered results
  // with each edit.
  const { id, appTarget, modelName, definitions, externalDefinitions, vodaravoDefinitions } = model;
  const others = [definitions, externalDefinitions, vodaravoDefinitions] as const;
  const fault = judgeEnds(relationship, target, dialect, parent, child, id, appTarget, modelName, ...others);
  // Duplicates can appear when any other relationship changes, so they are looked for on each
  // call, and only where a dialect has foreign keys to name.
  return fault || !dialect ? fault : findNamesake({ model, dialect }, relationship);
};

/**
 * Judges a foreign key by its two tables alone, and again only when one of them changes: diagrams ask for thousands of
 * relationships after each edit.
 */
const judgeEnds = memoizeWith(
  (
    relationship: RelationshipRecord,
    target: TargetConfigs,
    dialect: WrittenDialect | undefined,
    parent: Entity,
    child: Entity,
    id: Id,
    appTarget: string,
    modelName: string,
    definitions: Model['definitions'],
    externalDefinitions: Model['externalDefinitions'],
    vodaravoDefinitions: Model['vodaravoDefinitions'],
  ): KeyFault | undefined => {
    // A table that refers to itself is both parent and child, and is listed once. The small model
    // holds nothing else but the definitions, so a check in here must not look for other entities
    // or relationships.
    const collections = parent === child ? [parent] : [parent, child];
    const model: Model = {
      id,
      appTarget,
      modelName,
      collections,
      ...(definitions && { definitions }),
      ...(externalDefinitions && { externalDefinitions }),
      ...(vodaravoDefinitions && { vodaravoDefinitions }),
    };
    if (!isWhole(relationship, model)) return describeMissing({ target, model }, relationship);
    // Without a dialect, a relationship that joins no fields is accepted as a link between its
    // entities.
    if (!dialect)
      return joinsNoFields(relationship) ? undefined : findFaultWithoutTables({ target, model }, relationship);

    const joined: Joined = {
      judging: { target, model, dialect },
      relationship,
      parent: describeEnd(model, parent, relationship.parentField),
      child: describeEnd(model, child, relationship.childField),
    };
    // The order matters: columns must be found before they are counted, and both ends must have
    // equally many before keys, types and actions are compared by place. The first fault ends the
    // search.
    for (const find of [findPartOfColumn, findUnpaired, findLackOfKey, findOtherType, findUselessAction]) {
      const fault = find(joined);
      if (fault) return fault;
    }
    return undefined;
  },
);

/**
 * What the checks for a dialect share. It is built after the ends were found to be whole.
 */
interface Joined {
  readonly judging: Required<Judging>;
  readonly relationship: RelationshipRecord;
  readonly parent: End;
  readonly child: End;
}

/**
 * One side of the key. The columns stand in the order of the joined paths, with undefined kept in
 * its place, so that an index fits the paths and the columns of the other end too.
 */
interface End {
  readonly table: TreeItem;
  readonly name: string;
  /** Nothing for a field that is no column, such as one inside of a document. */
  readonly columns: readonly (Field | undefined)[];
}

const describe = (kind: KeyFault['kind'], reason: string): KeyFault => ({ kind, reason });

const describeEnd = (model: Model, entity: TreeItem, end: RelationshipRecord['parentField']): End => {
  const table = asOwnItem(model, entity);
  // The last id of a path is looked up among the table's direct properties. A path through
  // definitions thus still finds its column, while a field inside of a document gives undefined.
  const columns = getFieldPaths(end).map((path) => indexById(table.properties).get(path.at(-1) ?? ''));
  return { table, name: getNameInDatabase(table), columns };
};

/** Names the entities whose fields aren't joined, or says that an entity is missing. */
const describeMissing = ({ target, model }: Judging, relationship: RelationshipRecord): KeyFault => {
  const { parentCollection = '', parentField, childCollection = '', childField } = relationship;
  const ends = [[parentCollection, parentField] as const, [childCollection, childField] as const].flatMap(
    ([id, end]) => {
      const paths = getFieldPaths(end);
      // An end counts as joined if it has paths and all of them lead to an item. An end whose
      // entity is gone adds nothing to the list, so it can't be named.
      const isJoined = paths.length > 0 && paths.every((path) => getItemByPath(model, path) !== undefined);
      return isJoined ? [] : (indexById(model.collections).get(id) ?? []);
    },
  );
  // Checking the relationship as one between entities leaves its fields aside. If the child is
  // gone and the parent has no joined fields, the list holds the parent, yet the missing end is
  // the reason to give.
  if (ends.length === 0 || !isValid({ ...relationship, level: 'entity' }, model)) {
    return describe('end', getText('RELATIONSHIP___NO_END'));
  }
  // The target's own word for a field goes into the sentence, as in "no column of line is joined".
  const field = getTargetText(target, 'DOCUMENTATION___FIELD').toLowerCase();
  return describe(
    'end',
    getText('RELATIONSHIP___NO_FIELD', { field, entity: ends.map(getNameInDatabase).join(' or ') }),
  );
};

const findFaultWithoutTables = (judging: Judging, relationship: RelationshipRecord): KeyFault | undefined => {
  const { target, model } = judging;
  const paths = getFieldPaths(relationship.parentField);
  // The lack of a key is reported before the types are compared, so a relationship with both
  // faults shows the key.
  const field = findFieldWithoutKey({ target, model, paths });
  if (!field) return findUnlikeFields(judging, relationship);

  const [columns, parent] = [field, indexById(model.collections).get(paths[0]?.[0] ?? '')].map((item) =>
    getNameInDatabase(item ?? {}),
  ) as [string, string];
  return describe('key', getText('RELATIONSHIP___NO_KEY', { columns, parent }));
};

/** Values of other types are never equal, so a query would join no documents by them. */
const findUnlikeFields = (
  { target, model }: Judging,
  { parentField, childField }: RelationshipRecord,
): KeyFault | undefined => {
  const parents = getFieldPaths(parentField);
  const describeField = (path: IdPath): readonly [name: string, type: string] => {
    // Collects the name at each step of the path. An array item may have no name, so the last name
    // that isn't empty is taken: orders, payers and a nameless item give orders.payers.
    const names = path.flatMap((_, place) => getNameInDatabase(getItemByPath(model, path.slice(0, place + 1)) ?? {}));
    const types = getJoinedFields(model, [path]).flatMap(listJoinedTypes);
    return [`${names[0]}.${names.findLast(Boolean)}`, types.join(' or ')];
  };
  for (const [place, path] of getFieldPaths(childField).entries()) {
    // Child and parent are paired by place. If the parent has fewer paths, the empty path stands
    // in for the absent one.
    const fields = getJoinedFields(model, [path, parents[place] ?? []]) as readonly Field[];
    const [child, parent] = fields;
    const isKey = checkFieldsAllowRelationshipType({ target, fields, relationshipType: relationshipTypes.foreignKey });
    // A pair is skipped if one of its fields isn't found or if the rules for foreign keys don't
    // allow it, so a difference in types is reported just for pairs that could otherwise be
    // joined.
    if (!child || !parent || !isKey || hasTypeToJoin(target, child, parent)) continue;

    const [[childName, childType], [parentName, parentType]] = [
      describeField(path),
      describeField(parents[place] ?? []),
    ];
    return describe(
      'types',
      getText('RELATIONSHIP___OTHER_TYPE', { child: childName, childType, parent: parentName, parentType }),
    );
  }
  return undefined;
};

/** No database checks what the documents in a column refer to. */
const findPartOfColumn = ({ judging: { model }, relationship, parent, child }: Joined): KeyFault | undefined => {
  for (const [{ columns, name }, end] of [
    [child, relationship.childField],
    [parent, relationship.parentField],
  ] as const) {
    // If no column is undefined, indexOf gives -1, and no path is at that place, so this end has
    // no fault.
    const path = getFieldPaths(end)[columns.indexOf(undefined)];
    if (!path) continue;
    // The first two ids of the path lead to the column, and the whole path to the field in it. For
    // a city inside of note.address, the reason names city as the field and note.address as the
    // column.
    const [field = '', column] = [path, path.slice(0, 2)].map((each) =>
      getNameInDatabase(getItemByPath(model, each) ?? {}),
    );
    return describe('column', getText('RELATIONSHIP___NO_COLUMN', { field, column: `${name}.${column}` }));
  }
  return undefined;
};

const findUnpaired = ({ judging, relationship, parent, child }: Joined): KeyFault | undefined => {
  // Two ends without columns are equally long, so this must come before the comparison of lengths.
  if (parent.columns.length === 0) return describeMissing(judging, relationship);
  if (parent.columns.length !== child.columns.length) {
    return describe('pairs', getText('RELATIONSHIP___UNPAIRED', { parent: parent.name, child: child.name }));
  }
  return undefined;
};

/** The columns of the parent must be all those of one key. Deactivated ones are left out of both. */
const findLackOfKey = ({ parent: { table, name, columns }, judging: { dialect } }: Joined): KeyFault | undefined => {
  const isOn = (column: Field | undefined): column is Field => column !== undefined && column.isActivated !== false;
  // Columns are compared as objects, so the keys must be listed from the same table object in
  // which the joined columns were found. A set also counts a column once if it is joined twice.
  const joined = new Set(columns.filter(isOn));
  const isSame = (key: readonly Field[]): boolean => {
    // Equal size and full membership mean the same columns in any order: line_no with order_no
    // matches a key of order_no and line_no.
    const active = key.filter(isOn);
    return active.length === joined.size && active.every((column) => joined.has(column));
  };
  // A unique index counts as a key only where the dialect lets foreign keys refer to one.
  const keys = listUniqueKeys(table).filter(({ kind }) => kind !== 'index' || getDialectRules(dialect).refersToIndexes);
  // If all joined columns are deactivated, nothing is left to compare, and no fault is reported.
  if (joined.size === 0 || keys.some((key) => isSame(key.columns))) return undefined;

  const primary = findPrimaryKey(table).filter(isOn);
  const others = primary.filter((column) => !joined.has(column));
  // With a key of order_no and line_no, joining order_no leaves one other column, and 1 + 1 is 2,
  // so it is a part of the key. Joining place leaves both, and 2 + 1 isn't 2, so the reason says
  // that place is no key.
  const isPart = others.length > 0 && others.length + joined.size === primary.length;
  return describe(
    'key',
    isPart
      ? getText('RELATIONSHIP___PART_OF_KEY', { parent: name, columns: joinNames(others) })
      : getText('RELATIONSHIP___NO_KEY', { parent: name, columns: joinNames([...joined]) }),
  );
};

const joinNames = (items: readonly TreeItem[]): string => items.map(getNameInDatabase).join(', ');

const findOtherType = ({ judging, parent, child }: Joined): KeyFault | undefined => {
  const { target, model, dialect } = judging;
  // The type of a computed column follows from its expression.
  const resolve = (field: Field | undefined): Field | undefined => {
    // A column may take its type from a definition. If it is still a reference after it was
    // resolved, its type is unknown and the pair isn't judged.
    const shown = field && resolveReference({ target, model }, field);
    return shown && !isReference(shown) && isBlank(shown.expression) ? shown : undefined;
  };
  for (const [place, column] of child.columns.entries()) {
    const [own, other] = [column, parent.columns[place]].map(resolve);
    // The child goes first, because the question is whether it can refer to the parent. Types are
    // spelled in the dialect just for the reason, as in "note.big is bigint, and firm.id is int".
    if (!own || !other || canRefer(dialect, own, other)) continue;
    const [childType, parentType] = [own, other].map((field) => spellType(dialect, field).toLowerCase()) as [
      string,
      string,
    ];
    const [childName, parentName] = [
      `${child.name}.${getNameInDatabase(own)}`,
      `${parent.name}.${getNameInDatabase(other)}`,
    ];
    return describe(
      'types',
      getText('RELATIONSHIP___OTHER_TYPE', { child: childName, childType, parent: parentName, parentType }),
    );
  }
  return undefined;
};

/** The first of several equal keys is the one that stands. */
const findNamesake = (
  { model: { collections, relationships }, dialect }: Pick<Judging, 'model'> & { readonly dialect: WrittenDialect },
  relationship: RelationshipRecord,
): KeyFault | undefined => {
  // Deactivated relationships aren't in the index either, so they neither get this fault nor cause
  // it.
  if (!relationships || relationship.isActivated === false) return undefined;

  const { byEnds, byName } = indexKeys(relationships);
  const twin = byEnds.get(writeEnds(relationship));
  // The index holds the first key with these ends. If that is the relationship itself, it stands,
  // and later ones get the fault.
  if (twin && twin.id !== relationship.id) {
    return describe('twin', getText('RELATIONSHIP___SAME_KEY', { name: getNameInDatabase(twin) }));
  }
  // The scope in which a name must be unique: the schema of the child table in some dialects,
  // otherwise the child table itself. Keys of two tables may thus share a name in the latter.
  const getPlace = ({ childCollection = '' }: RelationshipRecord): string =>
    getDialectRules(dialect).hasKeyNamesInSchema
      ? textOrEmpty(indexById(collections).get(childCollection)?.bucketId)
      : childCollection;
  const name = getNameInDatabase(relationship);
  // The list keeps the order of the model, so the first key in the same place owns the name.
  const namesake = byName.get(name.toLowerCase())?.find((other) => getPlace(other) === getPlace(relationship));
  return namesake && namesake.id !== relationship.id
    ? describe('name', getText('RELATIONSHIP___SAME_NAME', { name }))
    : undefined;
};

/** The first key with each pair of ends, and all keys with each name. */
const indexKeys = memoize((relationships: readonly RelationshipRecord[]) => {
  // Relationships that can't be written as a key are left out, so that they don't take a name or a
  // pair of ends from one that can.
  const keys = relationships.filter(({ isActivated, level, relationshipType, parentField, childField }) => {
    const isKey = isActivated !== false && level !== 'entity' && relationshipType !== relationshipTypes.foreignMaster;
    const count = getFieldPaths(parentField).length;
    return isKey && count > 0 && count === getFieldPaths(childField).length;
  });
  return {
    byEnds: new Map(keys.toReversed().map((key) => [writeEnds(key), key])),
    byName: Map.groupBy(keys, (key) => nameInSmallLetters(key)),
  };
});

const writeEnds = memoize(({ parentField, childField }: RelationshipRecord): string => {
  const children = getFieldPaths(childField);
  const pairs = getFieldPaths(parentField).map((path, place) => `${path.join('.')}=${children[place]?.join('.')}`);
  // The pairs are sorted, so two keys that join the same columns in another order give the same
  // text. Each pair stays together as "parent=child", which keeps crossed pairs apart.
  return pairs.toSorted().join();
});

const findUselessAction = ({ relationship, child, judging }: Joined): KeyFault | undefined => {
  if (!getDialectRules(judging.dialect).hasActions) return undefined;
  // ON DELETE is looked at first, so if both actions are SET NULL, the reason names that one.
  const action = [
    ['relationshipOnDelete', 'ON DELETE'],
    ['relationshipOnUpdate', 'ON UPDATE'],
  ].find(([keyword = '']) => getProperty(relationship, keyword) === 'SET NULL')?.[1];
  const primary = findPrimaryKey(child.table);
  // The action empties all columns of the key together, so a single one that is required or in the
  // primary key is enough for a fault. Without such an action, nothing is searched.
  const filled = action && child.columns.find((column) => column && (column.required || primary.includes(column)));
  if (!filled) return undefined;

  const column = `${child.name}.${getNameInDatabase(filled)}`;
  return describe('action', getText('RELATIONSHIP___NEVER_EMPTY', { action: `${action} SET NULL`, column }));
};
