/*
 * Reads the small clauses that tables, keys and indexes have in common into plain properties. Most
 * results hold just what was written, so callers can spread them into a larger object without
 * adding empty keys. Names are unquoted on the way, and parameter values become booleans or
 * numbers where their text allows it.
 */
import type { ParserRuleContext } from 'antlr4ng';
import type {
  DefinitionContext,
  Nulls_distinctContext,
  Opt_c_includeContext,
  Opt_definitionContext,
  Opt_tempContext,
  OpttempTableNameContext,
  ReloptionsContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import { removeQuotes } from '../names.ts';
import { readNumber } from '../../../../common/readNumber.ts';
import { getNodeText, getTokenTexts, getValueText } from '../tokens.ts';
import { readColumnNames } from './names.ts';

/** Clauses that several statements share. They are all optional, and give nothing if they aren't written. */

/** The words of a clause, as the documentation writes them: `SET NULL`. */
export const readWords = (node: ParserRuleContext | null | undefined): string | undefined =>
  getTokenTexts(node).join(' ').toUpperCase() || undefined;

/**
 * Both flags are set in every case, so a plain table gets false twice.
 */
export const readPersistence = (node: Opt_tempContext | OpttempTableNameContext) => ({
  temporary: Boolean(node.TEMPORARY() ?? node.TEMP()),
  unlogged: Boolean(node.UNLOGGED()),
});

/** `(fillfactor = 70, toast.autovacuum_enabled = false)` by name. A parameter without a value is on. */
export const readParameters = (
  node: ReloptionsContext | DefinitionContext | null | undefined,
): DdlProperties | undefined => {
  if (!node) return undefined;
  // The two kinds of nodes differ in their list method, which tells them apart.
  const elements = 'reloption_list' in node ? node.reloption_list().reloption_elem() : node.def_list().def_elem();
  return Object.fromEntries(
    elements.map((element): [string, unknown] => {
      const value = element.def_arg();
      // An element has one label or a list of them; flat() makes a list of both.
      // `toast.autovacuum_enabled` becomes one key with a dot, in lower case. If a name is
      // repeated, the last value stays.
      const name = [element.collabel()].flat().map(getNodeText).join('.').toLowerCase();
      return [name, value ? readParameterValue(value) : true];
    }),
  );
};

const readParameterValue = (node: ParserRuleContext): unknown => {
  const text = removeQuotes(getValueText(node));
  // Quotes are gone by now, so 'false' and false both give the boolean. Text that is no number
  // either stays text.
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === 'true';
  return readNumber(text) ?? text;
};

/**
 * The value is the clause itself, such as 'NULLS NOT DISTINCT', not a boolean.
 */
export const readNullsDistinct = (node: Nulls_distinctContext | null | undefined): DdlProperties | undefined => {
  const nullsDistinct = readWords(node);
  return nullsDistinct ? { nullsDistinct } : undefined;
};

/** The options of the index behind a key. */
export const readIndexParameters = (node: {
  /**
   * Only these three methods are required, so the parameters of a column's key and the whole
   * element of a table's key both fit.
   */
  readonly opt_c_include: () => Opt_c_includeContext | null;
  readonly opt_definition: () => Opt_definitionContext | null;
  readonly index_tablespace: () => ({ readonly name: () => ParserRuleContext | null } & ParserRuleContext) | null;
}): DdlProperties => {
  const include = readColumnNames(node.opt_c_include()?.column_list());
  const parameters = readParameters(node.opt_definition()?.definition());
  const tablespace = node.index_tablespace()?.name();
  // Each key is present only if its clause was written. The reader of column keys counts the keys
  // to learn whether there are any options.
  return {
    ...(include.length > 0 && { indexInclude: include }),
    ...(parameters && { indexStorageParameters: parameters }),
    ...(tablespace && { indexTablespace: removeQuotes(getValueText(tablespace)) }),
  };
};
