import { textOf } from '../../model/objects.ts';
import { followPointer, getPointerSteps, type JsonSchema, mapSubschemas, toPointerStep } from './jsonSchema.ts';

/**
 * A schema may hold others, each with an address of its own and references that start from there. Here all become
 * pointers from the root, so that they still hold when the parts go different ways.
 */
export const resolveAddresses = (document: JsonSchema): JsonSchema => {
  const pointers = indexAddresses(document);

  const rewrite = (node: JsonSchema, above: string): JsonSchema => {
    const base = getBase(node, above);
    const { $dynamicRef, $recursiveRef, ...rest } = mapSubschemas(node, (child) => rewrite(child, base));
    // What they lead to can change with who refers to their schema. Nobody does here.
    const $ref = [node['$ref'], $dynamicRef, $recursiveRef].map(textOf).find((each) => each !== undefined);
    if ($ref === undefined) return rest;

    const [address = '', fragment = ''] = $ref.split('#');
    const file = address ? resolve(address, base) : base;
    const pointer = /^(?:\/|$)/.test(fragment) ? pointers.get(file) : pointers.get(`${file}#${fragment}`);
    const resolved = `#${pointer}${fragment.startsWith('/') ? fragment : ''}`;
    // Some generators give ids to all parts, and mean the root by "#" all the same.
    const isFound = pointer !== undefined && followPointer(document, getPointerSteps(resolved)) !== undefined;
    return { ...rest, $ref: isFound ? resolved : $ref };
  };
  return rewrite(document, unnamed);
};

/** The pointer to a part that others know by its name alone. */
export const findAnchor = (document: JsonSchema, name: string): string | undefined =>
  indexAddresses(document).get(`${getBase(document, unnamed)}#${name}`);

/** By their addresses, the pointers to all parts of a schema that have one. */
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
