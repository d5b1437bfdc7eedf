/*
 * Checks that only http and https addresses pass, in any case, and come back unchanged.
 */
import { expect, test } from 'vitest';
import { toWebAddress } from './webAddress.ts';

test.each([
  ['https://git.example/shop/models', true],
  ['HTTP://git.example/shop/models', true],
  ['javascript:alert("https://")', false],
  ['file:///etc/passwd', false],
])('the address %s of a server can be opened: %s', (address, isTaken) => {
  expect(toWebAddress(address)).toBe(isTaken ? address : undefined);
});
