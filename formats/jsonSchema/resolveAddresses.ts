import { textOf } from '../../model/objects.ts';
import { resolvePointer, getPointerSteps, type JsonSchema, mapSubschemas, toPointerStep } from './jsonSchema.ts';

/**
 * A schema may hold others, with addresses of their own and references that start from there. All references become
 * pointers from the root, so that they stay valid when the parts are separated.
 */
export const resolveAddresses = (document: JsonSchema): JsonSchema => {
  const pointers = indexAddresses(document);

  const rewrite = (node: JsonSchema, above: string): JsonSchema => {
    const base = getBase(node, above);
    const { $dynamicRef, $recursiveRef, ...rest } = mapSubschemas(node, (child) => rewrite(child, base));
    // Dynamic references depend on who refers to their schema. Here nobody does.
    const $ref = [node['$ref'], $dynamicRef, $recursiveRef].map(textOf).find((each) => each !== undefined);
    if ($ref === undefined) return rest;

    const [address = '', fragment = ''] = $ref.split('#');
    const file = address ? resolve(address, base) : base;
    const pointer = /^(?:\/|$)/.test(fragment) ? pointers.get(file) : pointers.get(`${file}#${fragment}`);
    const resolved = `#${pointer}${fragment.startsWith('/') ? fragment : ''}`;
    // Some generators give ids to all parts, and still mean the root by "#".
    const isFound = pointer !== undefined && resolvePointer(document, getPointerSteps(resolved)) !== undefined;
    return { ...rest, $ref: isFound ? resolved : $ref };
  };
  return rewrite(document, unnamed);
};

/** The pointer to a part that is referred to by name alone. */
export const findAnchor = (document: JsonSchema, name: string): string | undefined =>
  indexAddresses(document).get(`${getBase(document, unnamed)}#${name}`);

/** The pointers to all parts of a schema that have an address, by that address. */
const indexAddresses = (document: JsonSchema): ReadonlyMap<string, string> => {
  const pointers = new Map<string, string>();
  const survey = (node: JsonSchema, above: string, pointer: string): JsonSchema => {
    const base = getBase(node, above);
    if (base !== above || !pointer) pointers.set(base, pointer);
    for (const anchor of listAnchors(node)) pointers.set(`${base}#${anchor}`, pointer);
    return mapSubschemas(node, (child, steps) => survey(child, base, [pointer, ...steps.map(toPointerStep)].join('/')));
  };
  survey(document, unnamed, '');
  return pointers;
};

const unnamed = 'schema://root/';

/** Older drafts have them among the ids. */
const listAnchors = (node: JsonSchema): readonly string[] => {
  const [, ofId] = /^#(.+)/.exec(textOf(node['$id'] ?? node['id']) ?? '') ?? [];

  return [ofId, node['$anchor'], node['$dynamicAnchor']].flatMap((name) => textOf(name) ?? []);
};

const getBase = (node: JsonSchema, above: string): string => {
  const id = textOf(node['$id'] ?? node['id'])?.replace(/#$/, '');

  return id && !id.startsWith('#') ? resolve(id, above) : above;
};

const resolve = (address: string, base: string): string => URL.parse(address, base)?.href ?? address;
