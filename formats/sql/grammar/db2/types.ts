import type { Byte_partContext, DatatypeContext, Type_nameContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { ParsedRow } from '../../parsedDdl.ts';
import type { ColumnType } from '../../commands/commands.ts';
import { readInterval, readPrecision, readTypeName, readVectorOrJson } from '../oracleAndDb2/types.ts';
import { getNodeText } from '../tokens.ts';
import { aliases, getQuorvelanTypeData } from './typeTables.ts';

export const readColumnType = (node: {
  readonly datatype: () => DatatypeContext | null;
  readonly type_name: () => Type_nameContext | null;
}): ColumnType => {
  const datatype = node.datatype();
  return datatype ? readDatatype(datatype) : readTypeName(node.type_name());
};

export const readDatatype = (node: DatatypeContext): ColumnType => {
  const interval = node.interval_expression();
  if (interval) return readInterval(interval);
  const structured = readVectorOrJson(node);
  if (structured) return structured;
  // Types of several words are one token, blanks included.
  const type = getNodeText(node.native_datatype_element()).replaceAll(/\s+/g, ' ');
  const size = node.byte_part();
  const { length, ...modifiers } = size ? readSize(size) : readPrecision(node.precision_part());
  switch (type.toUpperCase()) {
    case 'FLOAT':
      return { type, ...modifiers, ...(length && { precision: length }) };
    case 'UROWID':
      return { type, ...modifiers, ...(length && { size: length }) };
    case 'TIMESTAMP':
      return {
        type,
        ...modifiers,
        ...(length && { fractSecPrecision: length }),
        withTimeZone: node.WITH() !== null,
        localTimeZone: node.LOCAL() !== null,
      };
    default:
      return { type, ...(length && { length }), ...modifiers, ...(node.for_bit_data_part() && { isBitData: true }) };
  }
};

/** `(10 M)` in bytes, since no target has a place for the unit. */
const readSize = (node: Byte_partContext): { readonly length: number; readonly maxLength: number } => {
  const power = ' KMG'.indexOf(node.BYTE_ABBREVIATION().getText().toUpperCase());
  const length = Number.parseInt(getNodeText(node.numeric()), 10) * 1024 ** power;
  return { length, maxLength: length };
};

/**
 * Replaces the name of a type by the one that models use, and adds a general description. The name in the script
 * becomes its synonym.
 */
export const convertRowTypesToQuorvelanSupported = <Row extends ColumnType>(
  row: Row,
): Row & { readonly synonym: string } & Pick<ParsedRow, 'quorvelanTypeData'> => {
  const name = row.type.toLowerCase();
  const type = aliases.get(name) ?? name;
  return { ...row, type, synonym: type === name ? '' : name, quorvelanTypeData: getQuorvelanTypeData(type) };
};
