import type { DdlProperties } from '../parsedDdl.ts';
import { isSameName } from './namedObjects.ts';
import { getSignature, type Handlers, type Script } from './script.ts';

/**
 * Statements about types. Enumerations can't lose a value, so scripts create a new type and rename it to the old one.
 */
export const typeHandlers = {
  addUserDefinedType: ({ userDefinedTypes }, { data }) => void userDefinedTypes.set(getSignature(data), data),
  removeUserDefinedType: (script, { name }) => changeType(script, name, () => undefined),
  renameUserDefinedType: (script, { name, newName }) => {
    changeType(script, name, (type) => ({ ...type, name: newName }));
    for (const table of script.tables) {
      const { rows } = table.current.tableContent;
      if (!rows.some(({ type }) => isSameName(type, name))) continue;
      const renamed = rows.map((row) => (isSameName(row.type, name) ? { ...row, type: newName } : row));
      table.current = { ...table.current, tableContent: { rows: renamed } };
    }
  },
  addEnumValue: (script, { name, value, before, after }) =>
    changeValues(script, name, (values) => {
      if (values.includes(value)) return values;
      const place = before === undefined ? values.indexOf(after) + 1 || values.length : values.indexOf(before);
      return values.toSpliced(place, 0, value);
    }),
  renameEnumValue: (script, { name, value, newValue }) =>
    changeValues(script, name, (values) => values.map((each) => (each === value ? newValue : each))),
} satisfies Partial<Handlers>;

const changeValues = (script: Script, name: string, change: (values: readonly unknown[]) => readonly unknown[]): void =>
  changeType(script, name, (type) => (Array.isArray(type['enum']) ? { ...type, enum: change(type['enum']) } : type));

const changeType = (
  { userDefinedTypes }: Script,
  name: string,
  change: (type: DdlProperties) => DdlProperties | undefined,
): void => {
  for (const [key, type] of userDefinedTypes) {
    if (!isSameName(type['name'], name)) continue;
    const changed = change(type);
    if (changed?.['name'] !== type['name']) userDefinedTypes.delete(key);
    if (changed) userDefinedTypes.set(getSignature(changed), changed);
  }
};
