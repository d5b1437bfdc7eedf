import type { DdlProperties } from '../parsedDdl.ts';
import { findNames } from '../writing/expressions.ts';
import { isSameName } from './namedObjects.ts';
import type { Table } from './script.ts';

/**
 * What a script leaves without a name gets one from PostgreSQL and MySQL, and later statements call it so: `t_a_key`,
 * `t_ibfk_1`. Once they do, all of the table's constraints have these names.
 */
export const giveGeneratedNames = (table: Table, wanted: string): void => {
  const { tableName, formerNames = [], data, tableContent } = table.current;
  const owner = [tableName, ...formerNames.map(({ name }) => name)].find((name) =>
    isSameName(wanted.slice(0, name.length + 1), `${name}_`),
  );
  const isMySql = /_(?:ibfk|chk)_\d+$/i.test(wanted);
  if (!owner || !(isMySql || /_(?:pkey|key|fkey|check)\d*$/i.test(wanted))) return;

  const { primaryKey = [], uniqueKey = [], chkConstr = [] } = data;
  const taken = new Set<unknown>([
    ...[...primaryKey, ...uniqueKey].map((key) => key['constraintName']),
    ...chkConstr.map((check) => check['chkConstrName']),
    ...table.relationships.map(({ relationship }) => relationship.name),
  ]);
  const number = (stem: string, first: number): string => {
    const name = `${stem}${first || ''}`;
    if (taken.has(name)) return number(stem, first + 1);
    taken.add(name);
    return name;
  };
  const getName = (kind: 'pkey' | 'key' | 'fkey' | 'check', columns: readonly string[] = []): string =>
    isMySql
      ? number(`${owner}_${kind === 'fkey' ? 'ibfk' : 'chk'}_`, 1)
      : number([owner, ...columns, kind].join('_'), 0);
  /** A check is named after its column, where it reads only one. */
  const getColumns = ({ constrExpression }: DdlProperties): readonly string[] => {
    const names = findNames(String(constrExpression));
    const columns = tableContent.rows.map(({ name }) => name).filter((name) => names.has(name.toLowerCase()));
    return columns.length === 1 ? columns : [];
  };

  for (const related of table.relationships) {
    const { name, childFields } = related.relationship;
    related.relationship = { ...related.relationship, name: name || getName('fkey', childFields) };
  }
  table.current = {
    ...table.current,
    data: {
      ...data,
      chkConstr: chkConstr.map((check) => ({
        ...check,
        chkConstrName: check['chkConstrName'] || getName('check', getColumns(check)),
      })),
      ...(!isMySql && {
        primaryKey: primaryKey.map((key) => ({ ...key, constraintName: key['constraintName'] || getName('pkey') })),
        uniqueKey: uniqueKey.map((key) => ({
          ...key,
          constraintName: key['constraintName'] || getName('key', key.compositeUniqueKey),
        })),
      }),
    },
  };
};
