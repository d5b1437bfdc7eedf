import { ParserRuleContext, type TokenStream } from 'antlr4ng';
import {
  type QueryExpressionParensContext,
  SQLSelectParser,
  type SelectItemContext,
  type SelectItemListContext,
  type TableFactorContext,
  type TableReferenceListContext,
} from '../../../build/parsers/select/SQLSelectParser.js';

const S = SQLSelectParser;

/** Words that may come behind the tables of a query. */
const afterTables = new Set([
  S.EOF,
  S.SEMICOLON_SYMBOL,
  S.CLOSE_PAR_SYMBOL,
  S.CLOSE_CURLY_SYMBOL,
  S.INTO_SYMBOL,
  S.WHERE_SYMBOL,
  S.UNPIVOT_SYMBOL,
  S.QUALIFY_SYMBOL,
  S.GROUP_SYMBOL,
  S.HAVING_SYMBOL,
  S.WINDOW_SYMBOL,
  S.UNION_SYMBOL,
  S.ORDER_SYMBOL,
  S.LIMIT_SYMBOL,
  S.PROCEDURE_SYMBOL,
  S.FOR_SYMBOL,
  S.LOCK_SYMBOL,
]);
const afterItems = new Set([...afterTables, S.FROM_SYMBOL]);
/** Words that end an unknown item. GROUP isn't one of them: `listagg(…) WITHIN GROUP (…)`. */
const endsAnyItem = new Set([S.COMMA_SYMBOL, S.FROM_SYMBOL, S.INTO_SYMBOL, S.UNION_SYMBOL, S.SEMICOLON_SYMBOL]);
const names = new Set([S.IDENTIFIER, S.DOUBLE_QUOTED_TEXT, S.BACK_TICK_QUOTED_ID, S.BRACKET_QUOTED_TEXT]);
const endsValue = new Set([...names, S.CLOSE_PAR_SYMBOL, S.END_SYMBOL, S.INT_NUMBER, S.SINGLE_QUOTED_TEXT]);
const betweenItems = new Set([S.COMMA_SYMBOL]);
const betweenTables = new Set([S.COMMA_SYMBOL, S.JOIN_SYMBOL, S.STRAIGHT_JOIN_SYMBOL]);

/**
 * Reads as much as possible of a statement with errors, which it reports. An unknown part only loses its select item,
 * join or subquery, since views come from every dialect, and each has its own words.
 */
export class TolerantSelectParser extends SQLSelectParser {
  override selectItemList(): SelectItemListContext {
    const list = super.selectItemList();
    this.#readOn({ separators: betweenItems, ends: afterItems, readNext: () => this.selectItem() });
    return list;
  }

  override tableReferenceList(): TableReferenceListContext {
    const list = super.tableReferenceList();
    this.#readOn({ separators: betweenTables, ends: afterTables, readNext: () => this.tableReference() });
    return list;
  }

  override selectItem(): SelectItemContext {
    const start = this.inputStream.index;
    const errors = this.numberOfSyntaxErrors;
    const item = super.selectItem();
    const next = this.inputStream.LA(1);
    const isComplete = betweenItems.has(next) || afterItems.has(next);
    if (this.numberOfSyntaxErrors === errors && isComplete) return item;

    if (this.numberOfSyntaxErrors === errors) this.#reportToken();
    // A part of an expression may look like a column, so items with an error are dropped. Only a star keeps its
    // meaning: `t.* EXCEPT (a)`.
    item.children.length = item.MULT_OPERATOR() || item.expr()?.getText().endsWith('.*') ? 1 : 0;
    this.#skip({ from: start, until: (type) => endsAnyItem.has(type) });
    this.#readNameOf(item, start);
    item.stop = this.inputStream.LT(-1);
    return item;
  }

  /** The last word behind an expression, or behind AS, is the column's name, whatever the expression contains. */
  #readNameOf(item: SelectItemContext, start: number): void {
    const before = this.inputStream.LT(-2);
    const last = this.inputStream.LT(-1);
    if (item.children.length > 0 || !before || !last || before.tokenIndex < start) return;
    const isBehindAs = before.type === S.AS_SYMBOL;
    if (!isBehindAs && !(endsValue.has(before.type) && names.has(last.type))) return;
    const outer = this.context;
    this.context = item;
    this.inputStream.seek(isBehindAs ? before.tokenIndex : last.tokenIndex);
    this.selectAlias();
    this.context = outer;
  }

  override queryExpressionParens(): QueryExpressionParensContext {
    const start = this.inputStream.index;
    const errors = this.numberOfSyntaxErrors;
    const query = super.queryExpressionParens();
    if (this.numberOfSyntaxErrors > errors) this.#leaveParentheses(start);
    return query;
  }

  override tableFactor(): TableFactorContext {
    const start = this.inputStream.index;
    const table = super.tableFactor();
    // With two parentheses at the start, only the text behind the second one's end shows whether they contain a query
    // or a join.
    if (!hasNodes(table) && this.inputStream.get(start).type === S.OPEN_PAR_SYMBOL) {
      this.inputStream.seek(start + 1);
      this.errorHandler.reset(this);
      this.tableReferenceList();
      this.#leaveParentheses(start);
    }
    return table;
  }

  /** Continues behind the next separator if an item is followed by something unknown. */
  #readOn({ separators, ends, readNext }: ListReading): void {
    while (!ends.has(this.inputStream.LA(1))) {
      if (!separators.has(this.inputStream.LA(1))) this.#reportToken();
      this.#skip({ from: this.inputStream.index, until: (type) => separators.has(type) || ends.has(type) });
      if (!separators.has(this.inputStream.LA(1))) return;
      this.inputStream.consume();
      readNext();
    }
  }

  #leaveParentheses(start: number): void {
    this.#skip({ from: start + 1, until: () => false });
    if (this.inputStream.LA(1) === S.CLOSE_PAR_SYMBOL) this.inputStream.consume();
  }

  #reportToken(): void {
    const token = this.getCurrentToken();
    this.notifyErrorListeners(`unexpected '${token.text}'`, token, null);
  }

  /** Moves to the first of these tokens outside of parentheses. */
  #skip({ from, until }: { readonly from: number; readonly until: (type: number) => boolean }): void {
    const tokens: TokenStream = this.inputStream;
    let depth = 0;
    tokens.seek(from);
    for (let type = tokens.LA(1); type !== S.EOF; type = tokens.LA(1)) {
      if (depth === 0 && (until(type) || type === S.CLOSE_PAR_SYMBOL)) break;
      if (type === S.OPEN_PAR_SYMBOL) depth += 1;
      if (type === S.CLOSE_PAR_SYMBOL) depth -= 1;
      tokens.consume();
    }
    this.errorHandler.reset(this);
  }
}

const hasNodes = (context: ParserRuleContext) => context.getRuleContexts(ParserRuleContext).length > 0;

interface ListReading {
  readonly separators: ReadonlySet<number>;
  readonly ends: ReadonlySet<number>;
  readonly readNext: () => ParserRuleContext;
}
