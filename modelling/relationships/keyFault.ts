import { memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, textOf } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { canRefer, spellType } from '../columnTypes/spellType.ts';
import { convertReferenceToAttribute } from '../convert/references.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { findPrimaryKey, listUniqueKeys } from '../keys/uniqueKeys.ts';
import { isReference } from '../navigation.ts';
import { asOwnItem } from '../polyglot/asOwnItem.ts';
import { findFieldWithoutKey, isValid } from './rules.ts';

/** Why a relationship is no foreign key that the target's database takes. */
export interface KeyFault {
  readonly kind: 'end' | 'pairs' | 'column' | 'key' | 'types' | 'name' | 'twin' | 'action';
  /** The reason, to follow a name or a colon: "an end is missing". */
  readonly reason: string;
}

interface Judging {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The dialect of a script, where it isn't the target's own. */
  readonly dialect?: string | undefined;
}

/**
 * Says what a relationship is for the target's database: nothing for a foreign key that it takes, or the first reason
 * why it isn't one. The window marks such relationships, and scripts leave them out, both with this reason. Where the
 * database has no foreign keys, a relationship needs its ends, and a key where the target asks for one.
 */
export const findKeyFault = (judging: Judging, relationship: RelationshipRecord): KeyFault | undefined => {
  const { target, model, dialect = getWrittenDialect(target) } = judging;
  if (!isValid(relationship, model)) return describe('end', getText('RELATIONSHIP___NO_END'));
  if (relationship.level === 'entity' || relationship.relationshipType === relationshipTypes.foreignMaster) {
    return undefined;
  }
  if (!dialect) return findFaultWithoutTables(judging, relationship);

  const { parentCollection = '', childCollection = '', parentField, childField } = relationship;
  const entities = indexById(model.collections);
  const [parent, child] = [parentCollection, childCollection].map((id) => entities.get(id));
  // In some models, definitions are joined, which no script creates.
  if (!parent || !child) return undefined;

  const joined: Joined = {
    judging: { ...judging, dialect },
    relationship,
    parent: describeEnd(model, parent, parentField),
    child: describeEnd(model, child, childField),
  };
  for (const find of [findLostColumn, findLackOfKey, findOtherType, findNamesake, findUselessAction]) {
    const fault = find(joined);
    if (fault) return fault;
  }
  return undefined;
};

interface Joined {
  readonly judging: Required<Judging>;
  readonly relationship: RelationshipRecord;
  readonly parent: End;
  readonly child: End;
}

interface End {
  readonly table: TreeItem;
  readonly name: string;
  /** Nothing for a field that is no column, such as one inside of a document. */
  readonly columns: readonly (Field | undefined)[];
}

const describe = (kind: KeyFault['kind'], reason: string): KeyFault => ({ kind, reason });

const describeEnd = (model: Model, entity: TreeItem, end: RelationshipRecord['parentField']): End => {
  const table = asOwnItem(model, entity);
  const columns = getFieldPaths(end).map((path) => indexById(table.properties).get(path.at(-1) ?? ''));
  return { table, name: getNameInDatabase(table), columns };
};

const findFaultWithoutTables = (
  { target, model }: Judging,
  { parentField }: RelationshipRecord,
): KeyFault | undefined => {
  const field = findFieldWithoutKey({ target, model, paths: getFieldPaths(parentField) });
  const [columns, parent] = [field, indexById(model.collections).get(getFieldPaths(parentField)[0]?.[0] ?? '')].map(
    (item) => getNameInDatabase(item ?? {}),
  ) as [string, string];
  return field && describe('key', getText('RELATIONSHIP___NO_KEY', { columns, parent }));
};

const findLostColumn = ({ parent, child }: Joined): KeyFault | undefined => {
  if (parent.columns.length === 0) return describe('end', getText('RELATIONSHIP___NO_END'));
  if (parent.columns.length !== child.columns.length) {
    return describe('pairs', getText('RELATIONSHIP___UNPAIRED', { parent: parent.name, child: child.name }));
  }
  const end = [parent, child].find(({ columns }) => columns.includes(undefined));
  return end && describe('column', getText('RELATIONSHIP___NO_COLUMN', { table: end.name }));
};

/** The columns of the parent must be all those of one key. Deactivated ones are left out of both. */
const findLackOfKey = ({ parent: { table, name, columns }, judging: { dialect } }: Joined): KeyFault | undefined => {
  const isOn = (column: Field | undefined): column is Field => column !== undefined && column.isActivated !== false;
  const joined = new Set(columns.filter(isOn));
  const isSame = (key: readonly Field[]): boolean => {
    const active = key.filter(isOn);
    return active.length === joined.size && active.every((column) => joined.has(column));
  };
  // The other dialects have no indexes.
  const keys = listUniqueKeys(table).filter(({ kind }) => kind !== 'index' || dialect === 'mssql');
  if (joined.size === 0 || keys.some((key) => isSame(key.columns))) return undefined;

  const primary = findPrimaryKey(table).filter(isOn);
  const others = primary.filter((column) => !joined.has(column));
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
    const shown = field && isReference(field) ? convertReferenceToAttribute(target, field, model) : field;
    return shown && !isReference(shown) && isBlank(shown.expression) ? shown : undefined;
  };
  for (const [place, column] of child.columns.entries()) {
    const [own, other] = [column, parent.columns[place]].map(resolve);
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
const findNamesake = ({ judging, relationship }: Joined): KeyFault | undefined => {
  const { model, dialect } = judging;
  const { relationships, collections = [] } = model;
  if (!relationships || relationship.isActivated === false) return undefined;

  const { byEnds, byName } = indexKeys(relationships, collections, dialect === 'mssql');
  const twin = byEnds.get(writeEnds(relationship));
  if (twin && twin.id !== relationship.id) {
    return describe('twin', getText('RELATIONSHIP___SAME_KEY', { name: getNameInDatabase(twin) }));
  }
  const namesake = byName.get(writeName(relationship, collections, dialect === 'mssql'));
  return namesake && namesake.id !== relationship.id
    ? describe('name', getText('RELATIONSHIP___SAME_NAME', { name: getNameInDatabase(relationship) }))
    : undefined;
};

/** The first relationship with each pair of ends, and with each name. */
const indexKeys = memoizeWith(
  (relationships: readonly RelationshipRecord[], collections: readonly TreeItem[], isOfSchema: boolean) => {
    const [byEnds, byName] = [new Map<string, RelationshipRecord>(), new Map<string, RelationshipRecord>()];
    for (const relationship of relationships) {
      const { isActivated, level, relationshipType, parentField, childField } = relationship;
      if (isActivated === false || level === 'entity' || relationshipType === relationshipTypes.foreignMaster) continue;
      const count = getFieldPaths(parentField).length;
      if (count === 0 || count !== getFieldPaths(childField).length) continue;
      const [ends, name] = [writeEnds(relationship), writeName(relationship, collections, isOfSchema)];
      if (!byEnds.has(ends)) byEnds.set(ends, relationship);
      if (!byName.has(name)) byName.set(name, relationship);
    }
    return { byEnds, byName };
  },
);

const writeEnds = ({ parentField, childField }: RelationshipRecord): string => {
  const children = getFieldPaths(childField);
  const pairs = getFieldPaths(parentField).map((path, place) => `${path.join('.')}=${children[place]?.join('.')}`);
  return pairs.toSorted().join();
};

/** In SQL Server, names are unique in a schema, and elsewhere in a table. */
const writeName = (relationship: RelationshipRecord, collections: readonly TreeItem[], isOfSchema: boolean): string => {
  const { childCollection: childId = '' } = relationship;
  const place: Id = isOfSchema ? (textOf(indexById(collections).get(childId)?.bucketId) ?? '') : childId;
  return `${place} ${getNameInDatabase(relationship).toLowerCase()}`;
};

const findUselessAction = ({ relationship, child }: Joined): KeyFault | undefined => {
  const action = [
    ['relationshipOnDelete', 'ON DELETE'],
    ['relationshipOnUpdate', 'ON UPDATE'],
  ].find(([keyword = '']) => getProperty(relationship, keyword) === 'SET NULL')?.[1];
  const primary = findPrimaryKey(child.table);
  const filled = action && child.columns.find((column) => column && (column.required || primary.includes(column)));
  if (!filled) return undefined;

  const column = `${child.name}.${getNameInDatabase(filled)}`;
  return describe('action', getText('RELATIONSHIP___NEVER_EMPTY', { action: `${action} SET NULL`, column }));
};
