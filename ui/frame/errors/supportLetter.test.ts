/*
 * Builds one letter with details far too long for an address, checks its blocks, then parses the
 * address to see what arrives.
 */
import { expect, test } from 'vitest';
import { createEmailErrorReport, toMailAddress } from './supportLetter.ts';

test('a letter to support asks what only the person knows, and tells the rest', () => {
  const letter = createEmailErrorReport({
    subject: 'The model could not be saved',
    message: 'The disk is full & slow.',
    details: `Error: ${'é'.repeat(20_000)}`,
    facts: ['Quorvelan Studio 1.0', 'MONGODB'],
  });
  // Cut to 25 characters, the last block keeps "Error: " and 18 letters.
  expect(letter.body.split('\n\n').map((block) => block.split('\n')[0]?.slice(0, 25))).toEqual([
    'The disk is full & slow.',
    'Context',
    'Steps to reproduce',
    'Current behavior',
    'Expected behavior',
    'Additional information',
    'Log information',
    'Error: éééééééééééééééééé',
  ]);
  const address = new URL(toMailAddress(letter));
  expect(address.searchParams.get('subject')).toBe(letter.subject);
  // An unescaped ampersand would end the body here.
  expect(address.searchParams.get('body')).toContain('The disk is full & slow.');
  // Each "é" takes six characters once encoded, so the details must be cut.
  expect(address.href.length).toBeLessThan(2050);
});
