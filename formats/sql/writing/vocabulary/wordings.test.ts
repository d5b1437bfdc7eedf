import { expect, test } from 'vitest';
import { mssqlWordings, redshiftWordings, snowflakeWordings } from '../providers/wordings.ts';
import { functionsOf } from './functions.ts';

/**
 * Other words in front of a bracket. People also use some of them as names, so the lists of functions lack those.
 * `decoded` stands for the rest of a function until other wordings replace that, too.
 */
const words =
  `all any datetime2 decimal decoded filter number numeric nvarchar nvarchar2 on operator over top varchar varchar2 varying with date year quarter
  month week day hour minute second`.split(/\s+/);
test('the wordings name no function that none of the databases has', () => {
  const wordings = [...mssqlWordings, ...snowflakeWordings, ...redshiftWordings];
  const calls = wordings.flatMap(([from, to]) => [
    ...from.source.matchAll(/(?<![\\\w<])([a-z_]\w+)(?:\\s\*)?\\\(/gi),
    ...to.matchAll(/([a-z_]\w+)\(/gi),
  ]);
  const known = new Set([...words, ...Object.values(functionsOf).flatMap((names) => [...names])]);
  const names = new Set(calls.map(([, name = '']) => name.toLowerCase()));
  expect([...names].filter((name) => !known.has(name))).toEqual([]);
});
