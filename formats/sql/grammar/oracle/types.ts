/*
 * Reads types in two steps. `readColumnType` takes the name and modifiers from the tree and
 * adjusts them to the type. `convertRowTypesToQuorvelanSupported` then replaces the name and adds
 * a description, which uses the `mode` set in the first step.
 */
import type { DatatypeContext, Type_nameContext } from '../../../../build/parsers/oracle/OracleParser.js';
import type { ParsedRow } from '../../parsedDdl.ts';
import type { ColumnType } from '../../commands/commands.ts';
import { readInterval, readPrecision, readTypeName, readVectorOrJson, type Modifiers } from '../oracleAndDb2/types.ts';
import { getNodeText } from '../tokens.ts';
import { aliases, getQuorvelanTypeData } from './typeTables.ts';

export const readColumnType = (node: {
  readonly datatype: () => DatatypeContext | null;
  readonly type_name: () => Type_nameContext | null;
}): ColumnType => {
  const datatype = node.datatype();
  return datatype ? readDatatype(datatype) : readTypeName(node.type_name());
};

/**
 * Intervals, vectors and JSON return early, so none of the adjustments below apply to them.
 */
export const readDatatype = (node: DatatypeContext): ColumnType => {
  const interval = node.interval_expression();
  if (interval) return readInterval(interval);
  const structured = readVectorOrJson(node);
  if (structured) return structured;
  // Types of several words are one token, blanks included.
  const name = getNodeText(node.native_datatype_element()).replaceAll(/\s+/g, ' ');
  // Looked up in upper case, but the name itself keeps the case of the script.
  const adjust = adjustments[name.toUpperCase()];
  const modifiers = readPrecision(node.precision_part());
  return adjust ? adjust(name, modifiers, node) : { type: name, ...modifiers };
};

type Adjust = (type: string, modifiers: Modifiers, node: DatatypeContext) => ColumnType;

/** NUMBER holds whole numbers up to 18 digits here; what is longer or has a fraction is a decimal. */
const adjustNumber: Adjust = (type, modifiers) => {
  // Precision 10 with scale 0 stays a number with mode `long`, and precision 5 gets no mode.
  // Precision 19, precision 8 with scale 2, or no precision at all gives a decimal. Precision 1
  // with a scale stays a number.
  const { precision = 0, scale = 0 } = modifiers;
  const isDecimal = precision > 18 || (scale !== 0 ? precision !== 1 : precision === 0);
  if (isDecimal) return { type: 'decimal', ...modifiers };
  return { type, ...modifiers, ...(precision > 9 && scale === 0 && { mode: 'long' }) };
};

const adjustments: Readonly<Record<string, Adjust>> = {
  NUMBER: adjustNumber,
  NUMERIC: adjustNumber,
  // The aliases of these three turn them into `number` without a mode, so the mode set here
  // survives.
  SMALLINT: (type, modifiers) => ({ type, ...modifiers, mode: 'smallint' }),
  INT: (type, modifiers) => ({ type, ...modifiers, mode: 'integer' }),
  INTEGER: (type, modifiers) => ({ type, ...modifiers, mode: 'integer' }),
  // The number in parentheses arrives as `length`. Here and in the next two it moves to the key
  // that fits the type.
  FLOAT: (type, { length, ...modifiers }) => ({ type, ...modifiers, ...(length && { precision: length }) }),
  UROWID: (type, { length, ...modifiers }) => ({ type, ...modifiers, ...(length && { size: length }) }),
  TIMESTAMP: (type, { length, ...modifiers }, node) => ({
    type,
    ...modifiers,
    ...(length && { fractSecPrecision: length }),
    withTimeZone: node.WITH() !== null,
    localTimeZone: node.LOCAL() !== null,
  }),
};

/** Gives a type the name that models use. The name in the script is kept as its synonym. */
const replaceAliasToOracleSupported = <Row extends ColumnType>(row: Row): Row & { readonly synonym: string } => {
  // `DATETIME` becomes `date` with the synonym `datetime`; `DATE` keeps its name and gets an empty
  // synonym. A mode in the alias replaces that of the row.
  const name = row.type.toLowerCase();
  const replacement = aliases.get(name) ?? { type: name };
  return { ...row, ...replacement, synonym: replacement.type === name ? '' : name };
};

/** Replaces the name of a type, and adds a general description. */
export const convertRowTypesToQuorvelanSupported = <Row extends ColumnType>(
  row: Row,
): Row & Pick<ParsedRow, 'quorvelanTypeData'> => {
  const converted = replaceAliasToOracleSupported(row);
  return { ...converted, quorvelanTypeData: getQuorvelanTypeData(converted) };
};
