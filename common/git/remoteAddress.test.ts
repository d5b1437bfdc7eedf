import { expect, test } from 'vitest';
import { maskAddress, parseRemoteAddress } from './remoteAddress.ts';

test.each([
  ['https://ann:pw@git.example.com:8443/team/sub/shop.git', 'https', 'git.example.com:8443', 'team/sub', 'shop'],
  ['git@example.com:team/shop.git', 'ssh', 'example.com', 'team', 'shop'],
  ['ssh://git@Example.com:2222/team/shop/', 'ssh', 'example.com:2222', 'team', 'shop'],
])('the address %s', (address, protocol, host, owner, name) =>
  expect(parseRemoteAddress(address)).toEqual({ protocol, host, owner, name }),
);

test.each(['/srv/git/shop.git', String.raw`C:\git\shop`, 'C:/git/shop', '../shop', 'file:///srv/shop.git', ''])(
  'the folder "%s" is on no host',
  (address) => expect(parseRemoteAddress(address)).toBeUndefined(),
);

test('a token in an address is masked, with or without a name', () => {
  expect(maskAddress("fatal: unable to access 'https://ghp_x1@example.com/a/b.git/'")).not.toContain('ghp_x1');
  expect(maskAddress('https://ann:p%40w@example.com')).toBe('https://*****@example.com');
});
