import { capitals, type Clause, columnDefault, flag, ignored, names, nothing, number, sets, text } from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { standard } from './standard.ts';

const orderBy =
  (kind: string): Clause =>
  (cursor) => ({ orderBy: kind, ...names('orderKeys')(cursor) });

/** `DEFAULT DATE` and `DEFAULT TIME` are the current ones. `DATE '2020-01-01'` is a literal. */
const defaultOrMoment: Clause = (cursor) => {
  const moment = cursor.peek(1)?.kind === 'text' ? undefined : cursor.takesOne(['DATE', 'TIME']);
  return moment ? { default: `CURRENT_${moment}` } : columnDefault(cursor);
};

export const teradata: DdlDialectConfig = {
  ...standard,
  text: { clientLine: /\.[a-z][^\n]*/iy },
  hasTrailingIndexes: true,
  hasChangingAdd: true,
  hasBareBodies: true,
  modifiers: {
    ...standard.modifiers,
    SET: sets({ SET_MULTISET: 'SET' }),
    MULTISET: sets({ SET_MULTISET: 'MULTISET' }),
    VOLATILE: flag('temporary'),
  },
  column: {
    ...standard.column,
    DEFAULT: defaultOrMoment,
    'CHARACTER SET': capitals('characterSet'),
    CASESPECIFIC: sets({ caseSpecific: true }),
    'NOT CASESPECIFIC': sets({ caseSpecific: false }),
    UPPERCASE: flag('uppercase'),
    'INLINE LENGTH': number('inlineLength'),
    'STORAGE FORMAT': capitals('storageFormat'),
    TITLE: text('title'),
    FORMAT: text('dataFormat'),
    'COMPRESS NULL': nothing,
    'AS VALIDTIME': nothing,
    'AS TRANSACTIONTIME': nothing,
    'WITH DEFAULT': nothing,
  },
  table: {
    FALLBACK: flag('FALLBACK'),
    'NO FALLBACK': sets({ FALLBACK: false }),
    'NO PRIMARY INDEX': nothing,
    MAP: (cursor) => ({ MAP: cursor.takes('=') ? cursor.name() : undefined }),
    'PARTITION BY': (cursor) => ({ partitioning: [{ partitioning_expression: cursor.expression() }] }),
    'ON COMMIT': ignored,
  },
  index: {
    ALL: flag('all'),
    'ORDER BY VALUES': orderBy('VALUES'),
    'ORDER BY HASH': orderBy('HASH'),
    'ORDER BY': orderBy('VALUES'),
    'WITH LOAD IDENTITY': sets({ loadIdentity: 'WITH LOAD IDENTITY' }),
    'WITH NO LOAD IDENTITY': sets({ loadIdentity: 'WITH NO LOAD IDENTITY' }),
  },
  routine: {
    ...standard.routine,
    SPECIFIC: ignored,
    'DYNAMIC RESULT SETS': ignored,
    'COLLATION INVOKER': nothing,
    'INLINE TYPE': ignored,
  },
};
