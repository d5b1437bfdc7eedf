/*
 * Checks that a coupled name gives way to the level's `oldName` or, without one, to an uncoupled
 * copy of itself, and that the technical name passes through both times.
 */
import { expect, test } from 'vitest';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { disableNamingConvention } from './namingConvention.ts';

const name: PropertyDescriptor = {
  fieldKeyword: 'name',
  fieldType: 'coupled',
  coupledBy: 'namingConvention',
  onCoupleAction: 'onCoupleBusinessName',
};
/**
 * Coupled by the same convention as `name`: only the keyword `code` saves it from being replaced.
 */
const code: PropertyDescriptor = { ...name, fieldKeyword: 'code', onCoupleAction: 'onCoupleTechnicalName' };
const oldName: PropertyDescriptor = { fieldKeyword: 'name', fieldType: 'text', changeAction: 'renameField' };

test('only the business name is replaced by a plain input', () => {
  expect(disableNamingConvention([name, code], { oldName })).toEqual([oldName, code]);
});

test('a level without a plain input of its own gets the coupled one, uncoupled', () => {
  expect(disableNamingConvention([name, code], {})).toEqual([{ fieldKeyword: 'name', fieldType: 'text' }, code]);
});
