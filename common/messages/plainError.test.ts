/*
 * Hands `toPlainError` thrown values of many shapes, from bare texts to errors with secrets or
 * causes, and compares the data that comes out.
 */
import { expect, test } from 'vitest';
import { toPlainError } from './plainError.ts';

const circle: Record<string, unknown> = { message: 'No way', code: 7 };
// `JSON.stringify` throws at this circle, so the expected row comes from the fallback, which keeps
// message and code.
circle['self'] = circle;

// A name found on the error itself is allowed at every depth, so `password` has to be filtered out
// before the nested `options` is written.
test.each([
  [
    { message: 'Refused', connectionInfo: { password: 'sesame' } },
    { message: 'Refused', connectionInfo: {} },
  ],
  [
    { message: 'Refused', user: 'ali', password: 'sesame', options: { password: 'sesame' } },
    { message: 'Refused', user: 'ali', options: {} },
  ],
  [circle, { message: 'No way', code: 7 }],
  ['Refused', { message: 'Refused' }],
  [
    new RangeError('Maximum call stack size exceeded'),
    expect.objectContaining({ message: 'The data contains itself somewhere, or is nested too deeply.' }),
  ],
  [
    new TypeError('fetch failed', { cause: { message: '', code: 'ECONNREFUSED' } }),
    expect.objectContaining({ message: 'fetch failed: ECONNREFUSED' }),
  ],
  [true, { message: 'Unknown error (true)' }],
])('what a plugin throws crosses as plain data (%#)', (thrown, plain) => {
  expect(toPlainError(thrown)).toEqual(plain);
});
