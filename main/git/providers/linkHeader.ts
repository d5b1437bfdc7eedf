import type { HttpAnswer } from '../../http/httpClient.ts';

type Relation = 'next' | 'last';

/** Returns the number of the page in a link of the answer, such as `<https://api.example/pulls?page=2>; rel="next"`. */
export const findLinkedPage = (headers: HttpAnswer<unknown>['headers'], relation: Relation): number | undefined => {
  for (const [, address = '', words = ''] of (headers.get('link') ?? '').matchAll(/<([^>]*)>([^<]*)/g)) {
    if (!new RegExp(`\\brel="?[^"]*\\b${relation}\\b`, 'i').test(words)) continue;
    return Number(URL.parse(address)?.searchParams.get('page')) || undefined;
  }
  return undefined;
};
