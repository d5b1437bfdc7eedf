/*
 * Checks that an IPv6 host gets brackets, with scheme, port and path kept, and that bracketed,
 * named and IPv4 hosts stay unchanged.
 */
import { expect, test } from 'vitest';
import { escapeV6IpForURL } from './escapeV6IpForURL.ts';

test.each([
  ['::1', '[::1]'],
  ['http://::1', 'http://[::1]'],
  ['https://fe80::1:8091/ui', 'https://[fe80::1]:8091/ui'],
  ['http://[::1]:8000', 'http://[::1]:8000'],
  ['http://db:8000', 'http://db:8000'],
  ['127.0.0.1', '127.0.0.1'],
])('%s is written %s', (host, expected) => {
  expect(escapeV6IpForURL(host)).toBe(expected);
});
