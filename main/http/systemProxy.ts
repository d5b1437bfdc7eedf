import type { ProxySetting } from '../../common/channels/proxy.ts';
import { runProgram } from '../processes/runProgram.ts';

type SystemProxy = Extract<ProxySetting, { readonly type: 'manual' | 'file' }>;

/** Reads the settings of the operating system. If there are none, undefined is returned and the environment is used. */
export const readSystemProxy = async (): Promise<SystemProxy | undefined> => {
  if (readAt !== undefined && Date.now() - readAt < keptFor) return known;
  known = await ask().catch(() => undefined);
  readAt = Date.now();
  return known;
};

/** Reading the settings starts a program, which is too slow for every request. */
const keptFor = 60_000;
let readAt: number | undefined;
let known: SystemProxy | undefined;

const ask = async (): Promise<SystemProxy | undefined> => {
  switch (process.platform) {
    case 'win32':
      return parseWindowsSettings((await runProgram('reg', ['query', internetSettings])).stdout);
    case 'darwin':
      return parseMacSettings((await runProgram('scutil', ['--proxy'])).stdout);
    default:
      return undefined;
  }
};

const internetSettings = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';

/**
 * Parses lines such as `    ProxyServer    REG_SZ    cache.example:3128`, or one server for each protocol:
 * `http=…;https=…`.
 */
export const parseWindowsSettings = (text: string): SystemProxy | undefined => {
  const valueOf = (name: string) => new RegExp(`^\\s*${name}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm').exec(text)?.[1];
  const file = valueOf('AutoConfigURL');
  if (file) return { type: 'file', pacFileUrl: file };

  const servers = valueOf('ProxyServer');
  if (valueOf('ProxyEnable') !== '0x1' || !servers) return undefined;
  const address = /(?:^|;)https=([^;]+)/.exec(servers)?.[1] ?? /^(?:http=)?([^;]+)/.exec(servers)?.[1];
  return address ? { type: 'manual', address, exceptions: valueOf('ProxyOverride')?.split(';') ?? [] } : undefined;
};

/** Parses lines such as `  HTTPSProxy : cache.example`. */
export const parseMacSettings = (text: string): SystemProxy | undefined => {
  const valueOf = (name: string) => new RegExp(`^\\s*${name} : (.*?)\\s*$`, 'm').exec(text)?.[1];
  const file = valueOf('ProxyAutoConfigURLString');
  if (valueOf('ProxyAutoConfigEnable') === '1' && file) return { type: 'file', pacFileUrl: file };

  const protocol = ['HTTPS', 'HTTP'].find((name) => valueOf(`${name}Enable`) === '1');
  const address = protocol && valueOf(`${protocol}Proxy`);
  if (!address) return undefined;
  const [, exceptions = ''] = /ExceptionsList : <array> \{([^}]*)\}/.exec(text) ?? [];
  return {
    type: 'manual',
    address,
    port: valueOf(`${protocol}Port`) ?? '',
    exceptions: [...exceptions.matchAll(/\d+ : (\S+)/g)].map(([, pattern = '']) => pattern),
  };
};
