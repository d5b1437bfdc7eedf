/** Splits an address at its "#". */
export const splitAddress = (address: string): { readonly baseUri: string; readonly fragment: string } => {
  const at = address.indexOf('#');
  return at < 0 ? { baseUri: address, fragment: '#' } : { baseUri: address.slice(0, at), fragment: address.slice(at) };
};

/** The result always has a fragment, "#" at least. */
export const resolveAddress = (base: string, reference: string): string => {
  const { baseUri, fragment } = splitAddress(reference);
  return resolveDocument(splitAddress(base).baseUri, baseUri) + fragment;
};

export const normaliseId = (id: string): string => resolveAddress('', id);

/** The rules of URLs need a host, which paths and URNs don't have, so they get this root for the time being. */
const temporaryRoot = 'path://lent/';

const resolveDocument = (base: string, reference: string): string => {
  if (reference === '') return base;
  if (/^urn:/i.test(reference)) return reference;
  if (URL.canParse(reference)) return new URL(reference).href;

  const [, urn = '', path = base] = /^(urn:[^/?]*)(.*)$/i.exec(base) ?? [];
  if (!urn && URL.canParse(reference, base)) return new URL(reference, base).href;
  if (urn && path === '') return base;

  const based = temporaryRoot + path.replace(/^\//, '');
  // A text that isn't an address is returned as it is. It leads to no schema, which is reported as such.
  if (!URL.canParse(reference, based)) return reference;

  const resolved = decodeSafely(new URL(reference, based).pathname);
  return urn + (path.startsWith('/') || reference.startsWith('/') ? resolved : resolved.slice(1));
};

const decodeSafely = (text: string): string => {
  try {
    return decodeURI(text);
  } catch {
    // A "%" that begins no escape stands for itself.
    return text;
  }
};
