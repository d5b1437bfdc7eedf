import type { ParserRuleContext, TerminalNode } from 'antlr4ng';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { ColumnType } from '../../commands/commands.ts';
import { getNodeText, getTokenTexts } from '../tokens.ts';
import { readPathName } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

/** A type that a user has defined. Columns of a table that is created from a query have none. */
export const readTypeName = (node: SharedNode<'Type_name'> | null): ColumnType => {
  if (!node) return { type: '' };
  const { schemaName, name } = readPathName(node, {});
  return { type: name, ...(schemaName && { schema: schemaName }) };
};

export const readInterval = (
  node: ParserRuleContext & {
    readonly DAY: () => TerminalNode | null;
    readonly interval: () => ParserRuleContext[];
  },
): ColumnType => {
  const [first, second] = node.interval().map((interval) => Number(getNodeText(interval)));
  // In DAY TO SECOND(6), only the second number is given.
  const isBehindTo = node.interval().length === 1 && getTokenTexts(node)[1]?.toUpperCase() === 'TO';
  const [precision, fractSecPrecision] = isBehindTo ? [undefined, first] : [first, second];
  return {
    type: node.DAY() ? 'interval day' : 'interval year',
    ...(precision && { precision }),
    ...(fractSecPrecision && { fractSecPrecision }),
  };
};

export const readVectorOrJson = (node: SharedNode<'Datatype'>): ColumnType | undefined => {
  if (node.VECTOR()) {
    const [, dimension, , format] = getTokenTexts(node.vector_dimension_part());
    return {
      type: 'vector',
      ...(Number(dimension) > 0 && { dimension: Number(dimension) }),
      ...(format && format !== '*' && { vectorFormat: format.toLowerCase() }),
    };
  }
  if (!node.JSON()) return undefined;
  const [, subtype] = getTokenTexts(node.json_subtype_part());
  return { type: 'json', ...(subtype && { subtype: subtype.toLowerCase() }) };
};

export interface Modifiers extends DdlProperties {
  readonly length?: number;
  readonly precision?: number;
  readonly scale?: number;
}

/** `(10,2)`, `(*,2)` or `(20 CHAR)`. The meaning of the numbers depends on the type. Zeros are left out. */
export const readPrecision = (node: SharedNode<'Precision_part'> | null): Modifiers => {
  if (!node) return {};
  const numbers = [...node.numeric(), node.numeric_negative()].flatMap((number) =>
    number ? [Number.parseInt(getNodeText(number), 10)] : [],
  );
  const [first, scale] = node.ASTERISK() ? [undefined, numbers[0]] : numbers;
  const lengthSemantics = node.CHAR() ? 'char' : node.BYTE() ? 'byte' : undefined;
  return {
    ...(first && { length: first, maxLength: first, precision: first }),
    // NUMBER(*,0) is a whole number, and NUMBER can be any.
    ...((scale || (scale === 0 && node.ASTERISK())) && { scale }),
    ...(lengthSemantics && { lengthSemantics }),
  };
};
