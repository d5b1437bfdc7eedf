import { isIPv6 } from 'node:net';

/** A host as people type it, fit for an address: there the colons of "::1" would be taken for a port's. */
export const escapeV6IpForURL = (host: string): string => {
  if (isIPv6(host)) return `[${host}]`;

  const [, scheme, address = '', rest] = /^(\w+:\/\/)([\da-f:]+)(.*)$/i.exec(host) ?? [];
  const [, beforePort = '', port] = /^(.*):(\d+)$/.exec(address) ?? [];
  if (isIPv6(beforePort)) return `${scheme}[${beforePort}]:${port}${rest}`;
  return isIPv6(address) ? `${scheme}[${address}]${rest}` : host;
};
