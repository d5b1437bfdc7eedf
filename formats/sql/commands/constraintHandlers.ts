import type { DdlProperties } from '../parsedDdl.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { changeRows } from './columnHandlers.ts';
import type { DdlRelationship, TableConstraint } from './commands.ts';
import { getFullName, isSameName } from './namedObjects.ts';
import { findTableToChange, type Handlers, nameOf, removeMembers, type Script, type Table } from './script.ts';

/** Keys, checks, foreign keys and indexes. One that comes again under its name takes the place of the earlier one. */
export const constraintHandlers = {
  addTableConstraint: (script, command) => {
    const table = findTableToChange(script, command);
    if (!table) return;
    const { kind } = command.data;
    const constraint = takeColumnsOfIndex(script, table, command.data);
    const { data } = table.current;
    const earlier: readonly DdlProperties[] = kind === 'primaryKey' ? [] : (data[kind] ?? []);
    const others = earlier.filter((other) => !isCalled(other, getName(constraint)));
    table.current = { ...table.current, data: { ...data, [kind]: [...others, constraint] } };
  },
  removeConstraint: (script, { name, only, ...place }) => {
    const table = script.tablesByName.find(nameOf(place));
    if (!table) return;
    if (only !== 'index') removeRelationship(script, table, name);
    if (only === 'foreign key') return;
    const { data } = table.current;
    const lists = constraintLists.flatMap((keyword) => {
      const list = data[keyword];
      return Array.isArray(list) ? [[keyword, list.filter((constraint) => !isCalled(constraint, name))]] : [];
    });
    table.current = { ...table.current, data: { ...data, ...Object.fromEntries(lists) } };
    removeIndex(script, table, name);
    changeRows(script, place, (rows) =>
      rows.map((row) =>
        isSameName(row['defaultConstraintName'], name) ? omit(row, ['default', 'defaultConstraintName']) : row,
      ),
    );
  },
  removePrimaryKey: (script, place) => {
    const table = script.tablesByName.find(nameOf(place));
    if (table) table.current = { ...table.current, data: { ...table.current.data, primaryKey: [] } };
    changeRows(script, place, (rows) => rows.map((row) => omit(row, ['primaryKey', 'primaryKeyOptions'])));
  },
  describeConstraint: (script, { name, description, ...place }) => {
    const table = script.tablesByName.find(nameOf(place));
    if (!table) return;
    for (const related of table.relationships) {
      if (isSameName(related.relationship.name, name)) related.relationship = { ...related.relationship, description };
    }
    for (const indexed of table.indexes) {
      const { index } = indexed;
      if (isCalled(index.data, name))
        indexed.index = { ...index, data: { ...index.data, indxDescription: description } };
    }
    const describe = <Constraint extends DdlProperties>(constraints: readonly Constraint[] = []) =>
      constraints.map((each) => (isCalled(each, name) ? { ...each, constrDescription: description } : each));
    const { primaryKey, uniqueKey, chkConstr } = table.current.data;
    table.current = {
      ...table.current,
      data: {
        ...table.current.data,
        ...(primaryKey && { primaryKey: describe(primaryKey) }),
        ...(uniqueKey && { uniqueKey: describe(uniqueKey) }),
        ...(chkConstr && { chkConstr: describe(chkConstr) }),
      },
    };
  },
  describeIndex: (script, { schemaName, name, description }) => {
    script.indexDescriptions.set(getFullName({ schemaName, name }), description);
  },
  addRelationship: (script, { data: relationship }) => {
    const { tablesByName } = script;
    const child = tablesByName.find({ schemaName: relationship.childDbName, name: relationship.childTableName });
    const parent = tablesByName.find({ schemaName: relationship.parentDbName, name: relationship.parentTableName });
    if (child && relationship.name) removeRelationship(script, child, relationship.name);
    if (child?.relationships.some((earlier) => joinsTheSame(earlier.relationship, relationship))) return;
    const related = { relationship, child, parent };
    child?.relationships.push(related);
    script.relationships.add(related);
  },
  addTableIndex: (script, { schemaName, tableName, data }) => {
    const table = script.tablesByName.find({ schemaName, name: tableName });
    const view = table ? undefined : script.viewsByName.find({ schemaName, name: tableName })?.current;
    const index = { schemaName: view ? view.schemaName : schemaName, tableName: view?.name ?? tableName, data };
    if (table) removeIndex(script, table, getName(data));
    const indexed = { index, table };
    table?.indexes.push(indexed);
    script.indexes.add(indexed);
  },
} satisfies Partial<Handlers>;

const constraintLists = ['primaryKey', 'uniqueKey', 'chkConstr', 'Indxs'];

const getName = ({ constraintName, chkConstrName, indxName }: DdlProperties): unknown =>
  constraintName ?? chkConstrName ?? indxName;

const isCalled = (constraint: DdlProperties, name: unknown): boolean =>
  Boolean(name) && isSameName(getName(constraint), name);

const removeRelationship = (script: Script, table: Table, name: string): void =>
  removeMembers({ own: table.relationships, all: script.relationships }, ({ relationship }) =>
    isSameName(relationship.name, name),
  );

const removeIndex = (script: Script, table: Table, name: unknown): void =>
  removeMembers({ own: table.indexes, all: script.indexes }, ({ index }) => isCalled(index.data, name));

const joinsTheSame = (one: DdlRelationship, other: DdlRelationship): boolean =>
  isSameName(one.parentTableName, other.parentTableName) &&
  isSameName(one.parentDbName, other.parentDbName) &&
  isSameName(one.childFields.join(), other.childFields.join()) &&
  isSameName(one.parentFields?.join(), other.parentFields?.join());

/** `ADD PRIMARY KEY USING INDEX i`: the index becomes the key. */
const takeColumnsOfIndex = (script: Script, table: Table, { kind, data }: TableConstraint): DdlProperties => {
  const { existingIndex, ...key } = data;
  const columns = table.indexes.find(({ index }) => isCalled(index.data, existingIndex))?.index.data['columns'];
  if (!Array.isArray(columns)) return data;

  removeIndex(script, table, existingIndex);
  return {
    ...key,
    constraintName: key['constraintName'] ?? existingIndex,
    [kind === 'primaryKey' ? 'compositePrimaryKey' : 'compositeUniqueKey']: columns
      .filter(isRecord)
      .map(({ name }) => name),
  };
};
