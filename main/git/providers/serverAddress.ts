/** The server that a person has typed: a host, a host and port, or an address with scheme and path. No slash ends it. */
export const parseDomain = (
  domain: string,
): { readonly origin: string; readonly host: string; readonly basePath: string } => {
  const { origin, host, pathname } = new URL(/^https?:/i.test(domain) ? domain : `https://${domain}`);
  return { origin, host, basePath: pathname.replace(/\/+$/, '') };
};
