/*
 * Extends Ace's PostgreSQL highlighting with keywords, comments, quoted names and strings of other
 * SQL dialects, and exports one shared mode. `SqlRules` lets the library's class fill `$rules`
 * first and then adds to its states; the mode makes its tokenizer from that class.
 */
import type { Ace } from 'ace-builds';
import { ace } from './ace.tsx';
import 'ace-builds/src-noconflict/mode-pgsql.js';

interface Rule {
  readonly token: string;
  readonly regex: string;
  readonly next?: string;
}

const { PgsqlHighlightRules } = ace.require('ace/mode/pgsql_highlight_rules') as {
  readonly PgsqlHighlightRules: new () => { $rules: Record<string, readonly Rule[]> };
};
const { Mode } = ace.require('ace/mode/pgsql') as { readonly Mode: new () => Ace.SyntaxMode };

const keywords = `DYNAMIC ICEBERG TARGET_LAG WAREHOUSE REFRESH_MODE INITIALIZE DATA_RETENTION_TIME_IN_DAYS
  MAX_DATA_EXTENSION_TIME_IN_DAYS TRANSIENT EXTERNAL_VOLUME BASE_LOCATION`.split(/\s+/);

const lineComment = { token: 'comment', regex: '//.*$' };
/** What stands in brackets or backticks is a name, whatever it looks like. */
const quotedName = { token: 'identifier', regex: '\\[(?:[^\\]]|\\]\\])*\\]|`[^`]*`' };
/**
 * A string that closes on its own line is tried first. In `'C:\'` at the end of a line the
 * backslash would take the closing quote, so the second alternative ends the string there. A quote
 * that stays open falls to the next rule, which carries the string across lines.
 */
const strings = [
  { token: 'string', regex: "'(?:[^'\\\\]|\\\\.)*'|'.*?'" },
  { token: 'string', regex: "'", next: 'multiLineString' },
];

class SqlRules extends PgsqlHighlightRules {
  constructor() {
    super();
    const { start = [], statement = [] } = this.$rules;
    const keyword = { token: 'keyword', regex: `\\b(?:${keywords.join('|')}|COPY GRANTS|WITH TAG)\\b` };
    // Where several rules match at one place, the earlier one wins. So the added names and
    // comments go before the library's rules, while the strings in `statement` come after them.
    this.$rules = {
      ...this.$rules,
      start: [lineComment, quotedName, ...strings, ...start],
      statement: [keyword, lineComment, quotedName, ...statement, ...strings],
      multiLineString: [
        { token: 'constant.language.escape', regex: '\\\\.' },
        { token: 'string', regex: "[^'\\\\]+" },
        { token: 'string', regex: "'", next: 'start' },
      ],
    };
  }
}

/** The editor's PostgreSQL, with what the other dialects have besides. */
export const sqlMode: Ace.SyntaxMode = Object.assign(new Mode(), { HighlightRules: SqlRules });
