/*
 * Checks the conversion of names in both directions, with and without a vocabulary, and the
 * completion of typed names. The rules pass through readNamingOptions, so a row gives just the
 * options it is about and defaults fill in the others: no case, vowels kept, invalid characters
 * ignored. The vocabulary is parsed once from CSV text and spread into the convention where a test
 * needs it.
 */
import { expect, test } from 'vitest';
import { getBusinessName, getTechnicalName } from './convertName.ts';
import { readNamingOptions } from './namingOptions.ts';
import { completeName, readVocabulary } from './vocabulary.ts';

const toTechnical = (rules: object) => readNamingOptions({ businessToTechnicalConversion: rules });
const toBusiness = (caseType: string) => readNamingOptions({ technicalToBusinessConversion: { caseType } });

// Some rows pin edge cases: an unknown case type leaves the name alone, "$&" is inserted
// literally, "($)" leaves no trailing hyphen behind, and "_id" stays as it is even in pascalCase.
test.each([
  [{ caseType: 'camelCase' }, 'Order line ID', 'orderLineId'],
  [{ caseType: 'pascalCase' }, 'order_line', 'OrderLine'],
  [{ caseType: 'lowerCase' }, 'Order Line', 'orderline'],
  [{ caseType: 'upperCase' }, 'Order Line', 'ORDERLINE'],
  [{ caseType: 'upperSnake' }, 'HTTPServer address2', 'HTTP_SERVER_ADDRESS2'],
  [{ caseType: 'snakeTitle' }, 'größe über', 'Größe_Über'],
  [{ caseType: 'snakeCase' }, 'imageURLs', 'image_urls'],
  [{ caseType: 'dotCase' }, 'Order Line', 'order.line'],
  [{ caseType: 'kebabCase', invalidCharacters: 'remove' }, 'Price ($)', 'price'],
  [{ caseType: 'pathCase' }, 'Order Line', 'order/line'],
  [{ caseType: 'unheardOf' }, 'Order Line', 'Order Line'],
  [{ invalidCharacters: 'replace', replaceBy: '$&' }, 'Order Line', 'Order$&Line'],
  [{ caseType: 'snakeCase', invalidCharacters: 'replace' }, 'R&D (net)', 'r_d_net'],
  [{ caseType: 'upperSnake', removeVowels: true }, 'order item', 'ORDR_ITM'],
  [{ removeVowels: true }, 'orderItem', 'ordrItm'],
  [{ caseType: 'pascalCase' }, '_id', '_id'],
])('%j makes of "%s" the technical name "%s"', (rules, name, code) => {
  expect(getTechnicalName(name, toTechnical(rules))).toBe(code);
});

test.each([
  ['none', 'DATE_OF_BIRTH'],
  ['lowerCase', 'date of birth'],
  ['upperCase', 'DATE OF BIRTH'],
  ['properCase', 'Date Of Birth'],
  ['titleCase', 'Date of Birth'],
  ['sentenceCase', 'Date of birth'],
])('%s gives the business name "%s"', (caseType, name) => {
  expect(getBusinessName('DATE_OF_BIRTH', toBusiness(caseType))).toBe(name);
});

/**
 * The titles are recognised, so the technical terms are read from the first column here, against
 * the default order.
 */
const vocabulary = readVocabulary(
  'Technical name;Business name\nCUST;Customer\nCUST_ACC;Customer account\nACCNO;Account number\nDOB;date of birth\n',
);

// In the second row two phrases of two words overlap. "Customer account" stands further left and
// uses up "account", so "number" finds no term and keeps its spelling.
test.each([
  ['Customer date of birth', 'CUST_DOB'],
  ['customer account number', 'CUST_ACC_number'],
  ['Old account number', 'Old_ACCNO'],
])('the longest phrase counts, and of two the left one: %s', (name, code) => {
  expect(getTechnicalName(name, { ...toTechnical({}), vocabulary })).toBe(code);
});

test('a vocabulary leads back, too, and its terms complete what is typed', () => {
  expect(getBusinessName('custAccDob', { ...toBusiness('titleCase'), vocabulary })).toBe(
    'Customer Account Date of Birth',
  );
  // Nothing begins with "old date o", but "date o" begins a term, so the text before it is kept.
  expect(completeName('Old date o', vocabulary, 'business')).toEqual(['Old date of birth']);
  expect(readVocabulary('Amount,AMT')).toEqual([{ business: 'Amount', technical: 'AMT' }]);
});
