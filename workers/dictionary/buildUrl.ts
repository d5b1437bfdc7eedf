/**
 * Turns parameters into a query string: each value becomes text, is encoded, and joins the pairs
 * between address and fragment.
 */
type Value = string | number | boolean | Date | object | null | undefined;

/** Adds parameters to an address. A list gives a pair for each of its elements, and a missing value none. */
export const buildUrl = (url: string, parameters: Readonly<Record<string, Value>>): string => {
  const pairs = Object.entries(parameters).flatMap(([key, value]) => {
    if (value === null || value === undefined) return [];
    const [name, values] = Array.isArray(value) ? [`${key}[]`, value as readonly Value[]] : [key, [value]];
    return values.map((each) => `${encode(name)}=${encode(toText(each))}`);
  });
  if (pairs.length === 0) return url;

  // After a # the pairs would belong to the fragment, so that part is set aside and put back last.
  const [address = '', ...fragment] = url.split('#');
  return [`${address}${address.includes('?') ? '&' : '?'}${pairs.join('&')}`, ...fragment].join('#');
};

const toText = (value: Value): string => {
  // Dates are objects too, and JSON would put quotes around them.
  if (value instanceof Date) return value.toISOString();
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
};

const encode = (text: string): string =>
  encodeURIComponent(text).replace(/%(?:3A|24|2C|5B|5D|20)/g, (sign) =>
    sign === '%20' ? '+' : decodeURIComponent(sign),
  );
