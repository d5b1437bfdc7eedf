/*
 * Checks the sources that a proxy can come from: the output of the Windows and Mac settings
 * commands, a manual setting, the environment, and the answer of a configuration script. The
 * parsers get sample text, so those cases start no system program.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { parseAnswer } from './pacFile.ts';
import { findProxy } from './findProxy.ts';
import { parseMacSettings, parseWindowsSettings } from './systemProxy.ts';

test('reads what Windows keeps', () => {
  const settings = (lines: string) => `\r\nHKEY_CURRENT_USER\\Software\r\n${lines.replaceAll('\n', '\r\n')}\r\n`;
  const servers =
    '    ProxyServer    REG_SZ    http=a.example:80;https=b.example:8080\n    ProxyOverride    REG_SZ    *.shop;<local>';

  // The entry for https wins although the one for http comes first. Its port stays inside the
  // address.
  expect(parseWindowsSettings(settings(`    ProxyEnable    REG_DWORD    0x1\n${servers}`))).toEqual({
    type: 'manual',
    address: 'b.example:8080',
    exceptions: ['*.shop', '<local>'],
  });
  // The servers are still listed while the proxy is switched off, so `ProxyEnable` has to decide.
  expect(parseWindowsSettings(settings(`    ProxyEnable    REG_DWORD    0x0\n${servers}`))).toBeUndefined();
});

test('reads what a Mac keeps', () => {
  const settings = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  HTTPSEnable : 1
  HTTPSPort : 8080
  HTTPSProxy : cache.example
}`;
  expect(parseMacSettings(settings)).toEqual({
    type: 'manual',
    address: 'cache.example',
    port: '8080',
    exceptions: ['*.local', '169.254/16'],
  });
});

test('a proxy of the person’s own leaves out this machine and the exceptions', async () => {
  const setting = { type: 'manual', address: 'cache.example', port: 3128, exceptions: ['*.shop', '<local>'] } as const;
  const addresses = ['https://a.example/', 'https://models.shop/', 'http://intranet/', 'http://127.0.0.1:5000/'];
  expect(await Promise.all(addresses.map((address) => findProxy(setting, address)))).toEqual([
    'http://cache.example:3128/',
    undefined,
    undefined,
    undefined,
  ]);
});

test('the environment’s name for a proxy that looks hosts up is understood', async () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  // Blanks both spellings, so that variables of the machine running the test can't decide the
  // result.
  for (const name of ['https_proxy', 'HTTPS_PROXY', 'no_proxy', 'NO_PROXY']) vi.stubEnv(name, '');
  vi.stubEnv('all_proxy', 'socks5h://gate.example:1080');
  expect(await findProxy({ type: 'environment' }, 'https://a.example/')).toBe('socks5://gate.example:1080');
});

// SOCKS4 has no entry in `schemes`, so the last case moves on to the choice after it.
test.each([
  ['PROXY a.example:80; DIRECT', 'http://a.example:80'],
  ['DIRECT', undefined],
  ['SOCKS a.example:1080', 'socks5://a.example:1080'],
  ['SOCKS4 old.example:1080; HTTPS b.example:443', 'https://b.example:443'],
])('of "%s" it takes %s', (answer, proxy) => expect(parseAnswer(answer)).toBe(proxy));
