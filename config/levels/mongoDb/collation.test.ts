/*
 * Checks which collation properties of an index are visible or disabled for given values, and that
 * the locales and their variants fit together.
 */
import { expect, test } from 'vitest';
import { filterConfig } from '../../descriptors/filterConfig.ts';
import { getCollationConfig } from './collation.ts';
import { collationLocales, collationVariants } from './collationLocales.ts';

const visible = (item: object) => filterConfig({ descriptors: getCollationConfig('changeIndex'), item });

test('an index without a collation is only asked whether it has one', () => {
  // The other properties depend on hasCollation being true, which an empty item lacks. The action
  // is the prefix "changeIndex" followed by "Collation".
  expect(visible({}).map(({ fieldKeyword, changeAction }) => [fieldKeyword, changeAction])).toEqual([
    ['hasCollation', 'changeIndexCollation'],
  ]);
});

test('the language decides on the variants, the strength on the case level', () => {
  const collation = { locale: 'de', strength: '3-Tertiary' };
  const byKeyword = new Map(visible({ hasCollation: true, collation }).map((entry) => [entry.fieldKeyword, entry]));

  expect(byKeyword.get('variant')?.options).toEqual(['null', 'search', 'eor', 'phonebook']);
  // The strength "3-Tertiary" is among the values that disable caseLevel. Only the alternate
  // "non-ignorable" disables maxVariable, and this collation has no alternate.
  expect(byKeyword.get('caseLevel')?.disabled).toBe(true);
  expect(byKeyword.get('maxVariable')?.disabled).toBe(false);
});

test('variants belong to languages that are offered, Hebrew apart', () => {
  expect(Object.keys(collationVariants).filter((locale) => !collationLocales.includes(locale))).toEqual(['he']);
});
