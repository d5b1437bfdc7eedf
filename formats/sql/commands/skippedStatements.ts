import { quoteSql } from '../../../common/log/secretsInSql.ts';
import type { DdlWarning } from '../parsedDdl.ts';
import type { Place } from '../../reading/readFailure.ts';
import { createLineCounter } from '../lexemes.ts';
import type { TextFault } from '../soundText.ts';
import type { DdlCommand } from './commands.ts';

/**
 * Called with the start of each statement that means nothing for the model or can't be read, and of each unread clause
 * of a table, whose end may be known. An "action" is one of several in an ALTER TABLE of which others were read. A
 * "routine" is read, but not what it does when it runs.
 */
export type Skip = (offset: number, unread?: Unread, end?: number) => void;

type Unread = 'statement' | 'clause' | 'action' | 'routine';

export interface SkippedStatement {
  readonly offset: number;
  readonly unread?: Unread | undefined;
  readonly end?: number | undefined;
}

/** The skipped statements of one kind, with the place of the first. */
export interface SkippedKind {
  readonly kind: string;
  readonly place: Place;
  readonly skipped: 'statement' | 'clause';
  readonly count: number;
  readonly isKeyLost: boolean;
  /** Whether they change tables of the script. */
  readonly isChange: boolean;
  /** Whether the script ends in it. */
  readonly breaksOff?: true | undefined;
}

/** Reads the actions of an ALTER TABLE. If only some of them mean something for the model, the others are reported. */
export const readActions = <Action>(
  actions: readonly Action[],
  { read, getStart, skip }: ActionReader<Action>,
): readonly DdlCommand[] => {
  const found = actions.map((action) => ({ action, commands: read(action) }));
  const commands = found.flatMap((each) => each.commands);
  if (commands.length > 0) {
    for (const each of found) if (each.commands.length === 0) skip?.(getStart(each.action), 'action');
  }
  return commands;
};

interface ActionReader<Action> {
  readonly read: (action: Action) => readonly DdlCommand[];
  readonly getStart: (action: Action) => number;
  readonly skip: Skip | undefined;
}

/** A model has no place for these, whether they can be read or not. */
const routines = /^(?:BEGIN|DECLARE|CREATE (?:PACKAGE|PROCEDURE|TRIGGER))$/;

export const listSkipped = (script: string, all: readonly SkippedStatement[]): readonly SkippedKind[] => {
  const getLine = createLineCounter(script);
  const getHead = ({ offset, unread }: SkippedStatement): string => {
    const head = script.slice(offset, offset + headLength).replace(batchEnd, '');
    return unread === 'action' ? `alter table t ${head}` : head;
  };
  const reported = all.filter(
    (each) => each.unread === 'clause' || (each.unread !== 'routine' && !isNoLoss(getHead(each))),
  );
  const kinds = Map.groupBy(reported, (each) => {
    const name = each.unread === 'clause' ? `The clause ${nameClause(getHead(each))}` : nameStatement(getHead(each));
    const isReason = each.unread === 'clause' || (each.unread === 'statement' && !routines.test(name));
    return name + (isReason ? " can't be read, and" : '');
  });

  return [...kinds].map(([kind, statements]) => ({
    kind: quoteClause(script, statements) ?? kind,
    place: { line: getLine(statements[0]?.offset ?? 0) },
    skipped: statements[0]?.unread === 'clause' ? 'clause' : 'statement',
    count: statements.length,
    isKeyLost: statements.some((each) => addedKey.test(getHead(each))),
    isChange: statements.some((each) => each.unread !== 'clause' && tableChange.test(getHead(each))),
  }));
};

/** What was passed over before any statement was read. */
export const listFaults = (script: string, faults: readonly TextFault[]): readonly SkippedKind[] => {
  const getLine = createLineCounter(script);
  return faults.map(({ offset, what, breaksOff }) => ({
    kind: what,
    place: { line: getLine(offset) },
    skipped: 'clause',
    count: 1,
    isKeyLost: false,
    isChange: false,
    breaksOff,
  }));
};

/** One warning for each kind, at its first statement: a dump has thousands of INSERTs. */
export const describeSkipped = (all: readonly SkippedKind[]): readonly DdlWarning[] =>
  [...Map.groupBy(all, ({ kind }) => kind)].map(([kind, ofKind]) => {
    const place = ofKind[0]?.place ?? {};
    if (ofKind.some(({ breaksOff }) => breaksOff)) return { message: kind, place, breaksOff: true };
    const count = ofKind.reduce((sum, each) => sum + each.count, 0);
    const message = count === 1 ? `${kind} is left out.` : `${kind} is left out, ${count} times.`;
    const isKeyLost = ofKind.some((each) => each.isKeyLost);
    return {
      message: isKeyLost ? `${message} Keys are missing now: check the dialect.` : message,
      place,
      skipped: ofKind[0]?.skipped ?? 'statement',
      count,
    };
  });

/**
 * Whether nobody misses the statement. Dumps and migrations are full of statements that no model can hold, and warnings
 * about them would hide the important ones.
 */
const isNoLoss = (head: string): boolean => noLoss.test(head) || switches.test(nameStatement(head));

/** Up to the next statement, which may follow without a semicolon. */
const intoTable = String.raw`(?:(?!\b(?:insert|merge|select)\b)[^;])*\sinto\s+(?![\s@#:])`;

const noLoss = new RegExp(
  `^(?:${[
    // Statements about a session or a server, or about when others run.
    '(?:set|reset|use|commit|rollback|start\\s+transaction|lock|unlock|print|if|end|declare\\s+@|alter\\s+session|connect|disconnect|terminate)\\b',
    'begin(?:\\s+(?:work|tran\\w*))?\\s*(?:;|$)',
    // Statements about rows. A query may also create a table of them, which may last.
    '(?:insert|update|delete|merge|truncate|copy|bulk|load|unload|put|replace\\s+into|analyze|vacuum|collect)\\b',
    String.raw`select\b(?!${intoTable})`,
    // Statements about rights.
    '(?:grant|revoke|deny|alter\\s+default\\s+privileges|alter\\s+authorization)\\b',
    // Statements that only make room for an object of the same script.
    'drop\\s+(?:trigger|[^;]*?\\sif\\s+exists)\\s',
    // The scripts of a database name it again when they use it.
    '(?:create|alter|drop)\\s+database\\s',
    'comment\\s+on\\s+extension\\b',
    // How a change is made.
    'alter\\s+table\\s+\\S+\\s+(?:algorithm|lock)\\b',
  ].join('|')})`,
  'i',
);

/** A disabled index is none any more, and a script of the model would create it as one that works. */
const switches =
  / … (?:OWNER TO|(?:NO)?CHECK CONSTRAINT|VALIDATE|ENABLE|(?<!INDEX … )DISABLE|REPLICA IDENTITY|CLUSTER ON|ATTACH)$/;

const headLength = 200;

/** SQL Server's statements may end without a semicolon, so the next one may add a key. */
const batchEnd = /^GO\s*$.*/ims;

/** Every dialect has this statement. If it couldn't be read, the script is probably in another dialect. */
const addedKey = /^alter\s+table\s[^;]*?\sadd\s(?!supplemental\s)[^;]*?\b(?:primary|foreign)\s+key\b/i;

/** In some dialects, a query creates a table. In others, it fills a variable. */
const tableChange = new RegExp(
  String.raw`^(?:(?:alter\s+table|create\s+(?:\w+\s+){0,3}index|comment\s+on)\s|select\b${intoTable})`,
  'i',
);

/** The name of a statement: "INSERT", "CREATE TRIGGER". The rest of the text may contain a password. */
const nameStatement = (text: string): string => {
  const [head = ''] = text.split(';', 1);
  const [verb = ''] = /^\W?\w{0,30}/.exec(head) ?? [];
  const hasKind = /^(?:create|replace|alter|drop|comment)$/i.test(verb);
  const [kind] = (hasKind && (objectKind.exec(head) ?? nextWord.exec(head))) || [];
  const [change] = (kind && /^alter$/i.test(verb) && changes.exec(head)) || [];
  return [verb, kind, change && `… ${change}`].filter(Boolean).join(' ').toUpperCase();
};

/** The kind of an object that isn't known, behind the verb. */
const nextWord = /(?<=^\w{1,9}\s{1,99}(?:or\s{1,99}replace\s{1,99})?)(?!or\s)\w{1,30}/i;

const nameClause = (text: string): string =>
  (/^\([^)]{0,20}\)|^[<=>]{7}|^\W?(?:not )?\w{0,30}(?: (?:by|key)\b)?/i.exec(text)?.[0] ?? '').toUpperCase();

/** Quotes a single clause without its texts, which may be secrets. It may be the column behind a forgotten comma. */
const quoteClause = (script: string, [clause, other]: readonly SkippedStatement[]): string | undefined => {
  if (!clause?.end || other) return undefined;
  const text = quoteSql(script, clause.offset, Math.min(clause.end, clause.offset + headLength))
    .replace(/,(?:\s*add)?\s*$/i, '')
    .trim();
  const plain = text.replaceAll(/'[^']*(?:'|$)/g, "'…'").replaceAll(/\s+/g, ' ');
  return `The clause ${plain.length > longestClause ? `${plain.slice(0, longestClause)}…` : plain} can't be read, and`;
};

const longestClause = 60;

/** "ALTER TABLE is left out" alone would sound as if the table were damaged. */
const changes =
  /(?<=\s)(?:owner to|enable row level security|(?:en|dis)able|replica identity|cluster on|validate|(?:no)?check constraint|(?:add|drop|attach|alter|modify|set|rename|replace)(?= ))\b/i;

const objectKind = new RegExp(
  `\\b(?:${[
    'aggregate|column|constraint|database|domain|event|extension|function|index|macro|package|policy|procedure|role',
    'rule|schema|sequence|session|statistics|stream|synonym|table|tablespace|task|trigger|type|user|view|warehouse',
    'alias|catalog|xml schema|foreign table|join index|hash index|java|pipe|publication|server|cast|operator|collation',
    'text search|foreign data wrapper|bufferpool|stogroup|module|variable',
  ].join('|')})\\b`,
  'i',
);
