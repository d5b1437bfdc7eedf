import { isIPv6 } from 'node:net';

/** Prepares a host for an address: in "::1", the colons would be taken for that before a port. */
export const escapeV6IpForURL = (host: string): string => {
  if (isIPv6(host)) return `[${host}]`;

  const [, scheme, address = '', rest] = /^(\w+:\/\/)([\da-f:]+)(.*)$/i.exec(host) ?? [];
  const [, beforePort = '', port] = /^(.*):(\d+)$/.exec(address) ?? [];
  if (isIPv6(beforePort)) return `${scheme}[${beforePort}]:${port}${rest}`;
  return isIPv6(address) ? `${scheme}[${address}]${rest}` : host;
};
