import { omit, recordOrEmpty, textOf } from '../../../model/objects.ts';
import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import type { ObjectName } from './namedObjects.ts';
import type { Handlers, Script } from './script.ts';

/**
 * Statements about types. Enumerations can't lose a value, so scripts create a new type and rename it to the old one.
 */
export const typeHandlers = {
  addUserDefinedType: ({ types, typesByName }, { data }) => {
    const earlier = typesByName.findInSchema(nameOfType(data));
    if (earlier) {
      earlier.current = data;
      return;
    }
    const type = { current: data };
    types.add(type);
    typesByName.add(nameOfType(data), type);
  },
  removeUserDefinedType: ({ types, typesByName }, name) => {
    const type = typesByName.find(name);
    if (!type) return;
    types.delete(type);
    typesByName.remove(nameOfType(type.current), type);
  },
  renameUserDefinedType: (script, { newName, ...name }) => {
    const { typesByName } = script;
    const type = typesByName.find(name);
    if (!type) return;
    for (const table of script.tables) {
      const { rows } = table.current.tableContent;
      const isRenamed = rows.map((row) => typesByName.find(nameOfColumnType(row)) === type);
      if (!isRenamed.includes(true)) continue;
      const renamed = rows.map((row, place) => (isRenamed[place] ? { ...row, type: newName } : row));
      table.current = { ...table.current, tableContent: { rows: renamed } };
    }
    typesByName.remove(nameOfType(type.current), type);
    type.current = { ...type.current, name: newName };
    typesByName.add(nameOfType(type.current), type);
  },
  addEnumValue: (script, { value, before, after, ...name }) =>
    changeValues(script, name, (values) => {
      if (values.includes(value)) return values;
      const place = before === undefined ? values.indexOf(after) + 1 || values.length : values.indexOf(before);
      return values.toSpliced(place, 0, value);
    }),
  renameEnumValue: (script, { value, newValue, ...name }) =>
    changeValues(script, name, (values) => values.map((each) => (each === value ? newValue : each))),
} satisfies Partial<Handlers>;

export const nameOfType = ({ schemaName, name }: DdlProperties): ObjectName => ({
  schemaName: textOf(schemaName),
  name: String(name),
});

/** The name by which a column refers to a person's own type. */
export const nameOfColumnType = ({ schema, type }: DdlProperties): ObjectName => ({
  schemaName: textOf(schema),
  name: String(type),
});

/**
 * Completes a column whose type the script creates. Two schemas may have types of the same name. If a column names no
 * schema, its type is in the first one of those that are searched at that moment. Db2's `WITH DEFAULT` means the default
 * of the type.
 */
export const withTypeOfScript = ({ typesByName, searchPath }: Script, given: ParsedRow): ParsedRow => {
  const schema =
    given['schema'] || searchPath.find((schemaName) => typesByName.findInSchema({ schemaName, name: given.type }));
  const row = schema === undefined ? given : { ...given, schema };
  const implied = row['hasDefaultOfType'] && typesByName.find(nameOfColumnType(row))?.current['impliedDefault'];
  return implied ? { ...omit(row, ['hasDefaultOfType']), default: implied } : row;
};

/** A subtype has the attributes of its supertype, before its own. */
export const listAttributes = ({ typesByName }: Script, type: DdlProperties): readonly ParsedRow[] => {
  const line = new Set<DdlProperties>();
  for (let each: DdlProperties | undefined = type; each && !line.has(each);) {
    line.add(each);
    const name = textOf(each['supertype']);
    each = name === undefined ? undefined : typesByName.find({ name })?.current;
  }
  return [...line]
    .toReversed()
    .flatMap(({ properties }) => (recordOrEmpty(properties)['rows'] ?? []) as readonly ParsedRow[]);
};

const changeValues = (
  { typesByName }: Script,
  name: ObjectName,
  change: (values: readonly unknown[]) => readonly unknown[],
): void => {
  const type = typesByName.find(name);
  const values = type?.current['enum'];
  if (type && Array.isArray(values)) type.current = { ...type.current, enum: change(values) };
};
