import { matchesGlob } from 'node:path/posix';
import { getProxyForUrl } from 'proxy-from-env';
import type { ProxySetting } from '../../common/channels/proxy.ts';
import { findProxyByFile } from './pacFile.ts';
import { readSystemProxy } from './systemProxy.ts';

/** Finds the proxy for an address. Undefined if requests go directly to the server. */
export const findProxy = async (setting: ProxySetting, address: string): Promise<string | undefined> => {
  // Only this machine can reach the address.
  if (isOwnMachine(new URL(address).hostname)) return undefined;
  switch (setting.type) {
    case 'none':
      return undefined;
    case 'system': {
      const ofSystem = await readSystemProxy();
      return ofSystem ? findProxy(ofSystem, address) : findProxyInEnvironment(address);
    }
    case 'environment':
      return findProxyInEnvironment(address);
    case 'manual':
      return setting.address && !isException(setting, address) ? toProxyAddress(setting) : undefined;
    case 'file':
      return findProxyByFile(setting.pacFileUrl, address);
  }
};

/** Some programs use "socks5h" to let the proxy resolve the host name, which our client always does. */
const findProxyInEnvironment = (address: string): string | undefined =>
  getProxyForUrl(address).replace(/^socks5h:/, 'socks5:') || undefined;

type ManualProxy = Extract<ProxySetting, { readonly type: 'manual' }>;

const isException = ({ exceptions = [] }: ManualProxy, address: string): boolean => {
  const { hostname } = new URL(address);
  return exceptions.some((pattern) =>
    pattern === '<local>' ? !hostname.includes('.') : matchesGlob(hostname, pattern.toLowerCase()),
  );
};

/** People type a host with or without "http://", and with or without the port. */
export const toProxyAddress = ({ address, port }: ManualProxy): string => {
  const url = new URL(address.includes('://') ? address : `http://${address}`);
  if (port) url.port = String(port);
  return url.href;
};

const isOwnMachine = (host: string): boolean => /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(host);
