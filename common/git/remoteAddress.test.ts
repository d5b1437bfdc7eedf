import { expect, test } from 'vitest';
import { maskAddress, parseRemoteAddress, splitLogin } from './remoteAddress.ts';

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

const token = 'ghp_0123456789012345678901234567890123';

test.each([
  ['https://git.example/shop/models.git', undefined],
  ['https://acme@dev.azure.com/acme/_git/models', undefined],
  ['git@git.example:shop/models.git', undefined],
  ['https://ann:p@ss%20word@git.example:8080/shop/a@b', { username: 'ann', password: 'p@ss word' }],
  [`https://${token}@git.example/shop`, { username: token, password: token }],
])('the login in %s', (given, login) => {
  const address = login ? given.replace(/\/\/.*@(?=git)/, '//') : given;
  expect(splitLogin(given)).toEqual({ address, ...(login && { login }) });
});
