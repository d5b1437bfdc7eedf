/*
 * Carries out the commands for keys, checks, foreign keys and indexes. Keys and checks are
 * properties in `table.current.data`, while foreign keys and indexes are objects held both by
 * their table and by the script, so adding and removing has to keep the two collections in step.
 * Changes by name mostly go through `changeConstraint` and `changeIndex`, which take the new
 * properties, or none for a removal. Additions first deal with an earlier constraint of the same
 * name.
 */
import type { DdlProperties } from '../parsedDdl.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { changeRows } from './columnHandlers.ts';
import { liftKeysOfColumns, removePrimaryKey } from './columnKeys.ts';
import type { TableConstraint } from './commands.ts';
import { changeConstraint, changeIndex, getName, isCalled, replacesIndex } from './namedConstraints.ts';
import { isSameName } from './namedObjects.ts';
import {
  findTableToChange,
  type Handlers,
  nameOf,
  type Related,
  removeMembers,
  type Script,
  type Table,
} from './script.ts';

/** Keys, checks, foreign keys and indexes. A later one with the same name replaces the earlier one. */
export const constraintHandlers = {
  addTableConstraint: (script, command) => {
    const table = findTableToChange(script, command);
    if (!table) return;
    const { kind } = command.data;
    const constraint = replaceIndexByKey(script, table, command.data);
    const { data } = table.current;
    // A table has one primary key, so a new one replaces the earlier one whatever its name. Unique
    // keys and checks make way just for one of the same name.
    const earlier: readonly DdlProperties[] = kind === 'primaryKey' ? [] : (data[kind] ?? []);
    const others = earlier.filter((other) => !isCalled(other, getName(constraint)));
    table.current = { ...table.current, data: { ...data, [kind]: [...others, constraint] } };
  },
  removeConstraint: (script, { name, only, ...place }) => {
    changeConstraint(script, { name, only, ...place });
    // With `only`, a foreign key or an index is meant, so a default of the same name must stay.
    if (only || !script.tablesByName.find(nameOf(place))) return;
    // A named default is stored with its column, so removing the constraint takes the column's
    // default along.
    changeRows(script, place, (rows) =>
      rows.map((row) =>
        isSameName(row['defaultConstraintName'], name) ? omit(row, ['default', 'defaultConstraintName']) : row,
      ),
    );
  },
  renameConstraint: (script, { newName, ...constraint }) => changeConstraint(script, constraint, { name: newName }),
  removePrimaryKey: (script, place) => {
    const table = findTableToChange(script, place);
    if (table) removePrimaryKey(table);
  },
  removeUniqueKey: (script, { columns, ...place }) => {
    const table = findTableToChange(script, place);
    if (!table) return;
    // Brings a unique key that is marked on its column into the table's list, where the filter
    // below can find it.
    liftKeysOfColumns(table);
    const { data } = table.current;
    // Compares the joined names, so the order counts: a key of `a, b` isn't removed by `b, a`.
    const uniqueKey = data.uniqueKey?.filter((key) => !isSameName(key.compositeUniqueKey.join(), columns.join()));
    table.current = { ...table.current, data: { ...data, uniqueKey } };
  },
  describeConstraint: (script, { description, ...constraint }) => changeConstraint(script, constraint, { description }),
  // Without names, all of the table are meant.
  enforceConstraints: (script, { names, isEnforced, ...place }) => {
    const table = script.tablesByName.find(nameOf(place));
    if (!table) return;
    const isMeant = (name: unknown) => names.length === 0 || names.some((each) => isSameName(each, name));
    const constrEnforcement = isEnforced ? '' : 'NOT ENFORCED';
    const { data } = table.current;
    const chkConstr = data.chkConstr?.map((check) =>
      isMeant(getName(check)) ? { ...check, constrEnforcement } : check,
    );
    // A table without checks gets no empty entry for them.
    table.current = { ...table.current, data: { ...data, ...(chkConstr && { chkConstr }) } };
    // These are the foreign keys in which the table is the child, as `addRelationship` files them.
    for (const related of table.relationships) {
      const { relationship } = related;
      const relationshipInfo = { ...relationship.relationshipInfo, constrEnforcement };
      if (isMeant(relationship.name)) related.relationship = { ...relationship, relationshipInfo };
    }
  },
  removeIndex: (script, index) => changeIndex(script, index),
  renameIndex: (script, { newName, ...index }) => changeIndex(script, index, { name: newName }),
  describeIndex: (script, { description, ...index }) => changeIndex(script, index, { description }),
  addRelationship: (script, { data: relationship }) => {
    const { tablesByName } = script;
    const child = tablesByName.find({ schemaName: relationship.childDbName, name: relationship.childTableName });
    const parent = tablesByName.find({ schemaName: relationship.parentDbName, name: relationship.parentTableName });
    // Goes before the search for duplicates, so that a foreign key written again under its name
    // isn't dropped in favour of its earlier version.
    if (child && relationship.name) removeRelationship(script, child, relationship.name);
    const related = { relationship, child, parent };
    // The same foreign key under another name adds nothing; the earlier one stays.
    if (child?.relationships.some((earlier) => joinsTheSame(earlier, related))) return;
    child?.relationships.push(related);
    // Added even if a table wasn't found, in which case `child` or `parent` is undefined and just
    // the written names remain.
    script.relationships.add(related);
  },
  addTableIndex: (script, { schemaName, tableName, data }) => {
    const table = script.tablesByName.find({ schemaName, name: tableName });
    // An index may also belong to a view, whose own schema and name are then used.
    const view = table ? undefined : script.viewsByName.find({ schemaName, name: tableName })?.current;
    const index = { schemaName: view ? view.schemaName : schemaName, tableName: view?.name ?? tableName, data };
    const earlier = table?.indexes.find((each) => isCalled(each.index.data, getName(data)))?.index.data;
    // If the earlier index of that name is to stay, the new one is left out altogether.
    if (earlier && !replacesIndex(script, tableName, { earlier, data })) return;
    if (table) removeIndex(script, table, getName(data));
    const indexed = { index, table };
    table?.indexes.push(indexed);
    script.indexes.add(indexed);
    // Statements may name an index without its table, so it can be looked up by schema and name
    // too.
    script.indexesByName.add({ schemaName: index.schemaName, name: String(data['indxName']) }, indexed);
  },
} satisfies Partial<Handlers>;

const removeRelationship = (script: Script, table: Table, name: string): void =>
  removeMembers({ own: table.relationships, all: script.relationships }, ({ relationship }) =>
    isSameName(relationship.name, name),
  );

const removeIndex = (script: Script, table: Table, name: unknown): void =>
  removeMembers({ own: table.indexes, all: script.indexes }, ({ index }) => isCalled(index.data, name));

/**
 * Whether two foreign keys are the same. Migrations and dumps may write one in several ways. Without columns, it refers
 * to the primary key.
 */
const joinsTheSame = ({ parent, relationship: own }: Related, other: Related): boolean => {
  const { parentTableName, parentFields, childFields } = other.relationship;
  // Parents that were found are compared as objects; their written names count only if neither was
  // found. A foreign key to `p` without columns equals one to `p (id)` if the child columns agree.
  // The constraints' own names play no part.
  return (
    parent === other.parent &&
    (parent !== undefined || isSameName(own.parentTableName, parentTableName)) &&
    isSameName(own.childFields.join(), childFields.join()) &&
    (!own.parentFields || !parentFields || isSameName(own.parentFields.join(), parentFields.join()))
  );
};

/** `ADD PRIMARY KEY USING INDEX i`: the index becomes the key. */
const replaceIndexByKey = (script: Script, table: Table, { kind, data }: TableConstraint): DdlProperties => {
  const { existingIndex, ...key } = data;
  const columns = table.indexes.find(({ index }) => isCalled(index.data, existingIndex))?.index.data['columns'];
  // Without such an index the constraint is used as written.
  if (!Array.isArray(columns)) return data;

  removeIndex(script, table, existingIndex);
  // An index `i` on `a, b` gives a key named `i` with the columns `a, b`, unless the statement
  // names the key itself. Just the columns' names are taken over, not their other index
  // properties.
  return {
    ...key,
    constraintName: key['constraintName'] ?? existingIndex,
    [kind === 'primaryKey' ? 'compositePrimaryKey' : 'compositeUniqueKey']: columns
      .filter(isRecord)
      .map(({ name }) => name),
  };
};
