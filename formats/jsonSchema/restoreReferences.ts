import { isRecord, omit, pick, textOf } from '../../model/objects.ts';
import { isAlike, withoutAllIds } from './copyIds.ts';
import {
  getPointerSteps,
  getSchemaDefinitionsKeyword,
  type JsonSchema,
  listNamedSchemas,
  mapJsonSchema,
  mapSubschemas,
} from './jsonSchema.ts';

interface EditedCopies {
  /**
   * The schema as the person saw it, with ids. It has copies of definitions, either in place of references or in its
   * own block.
   */
  readonly shown: JsonSchema;
  /** The same schema with references instead of copies. */
  readonly referenced: JsonSchema;
  /** With the ids of `copyIds`. */
  readonly edited: JsonSchema;
  readonly warn: (text: string) => void;
}

/**
 * Turns an edit of a schema with copies of definitions into one of the schema with references. An unchanged copy
 * becomes a reference again. A changed one belongs to the entity from now on, since its definition has other users.
 */
export const restoreReferences = ({ shown, referenced, edited, warn }: EditedCopies): JsonSchema => {
  const keyword = getSchemaDefinitionsKeyword(shown);
  const own = listBlock(referenced, keyword);
  const seen = listBlock(shown, keyword);
  const left = listBlock(edited, keyword);
  const isForeign = (name: string): boolean => seen.has(name) && !own.has(name);
  const isUntouched = (name: string): boolean => isAlike(seen.get(name), left.get(name) ?? seen.get(name));
  const references = indexByGuid(referenced);
  const copies = indexByGuid(shown);
  const pointers = new Map([...references].map(([id, { $ref }]) => [copies.get(id)?.['$ref'], $ref]));
  const adopted = new Set<string>();

  const restore = (node: JsonSchema): JsonSchema => {
    const reference = references.get(node['GUID']);
    const copy = copies.get(node['GUID']);
    if (reference?.['$ref'] && copy && !copy['$ref'] && !node['$ref']) {
      if (isAlike(omit(copy, ['title']), omit(node, ['title']))) {
        return { ...omit(reference, ['title']), ...pick(node, ['title']) };
      }
      warn(describeParting(getPointerSteps(String(reference['$ref'])).at(-1)));
      return mapSubschemas(node, (child) => restore(withoutAllIds(child)));
    }

    const $ref = textOf(node['$ref']);
    const [, name = ''] = $ref?.startsWith('#/') ? getPointerSteps($ref) : [];
    const original = isForeign(name) && isUntouched(name) ? pointers.get($ref) : undefined;
    if (isForeign(name) && !original) adopted.add(name);
    return { ...mapSubschemas(node, restore), ...(original ? { $ref: original } : {}) };
  };

  const content = restore(omit(edited, [keyword]));
  const block = new Map([...own].filter(([name]) => !seen.has(name) || left.has(name)));
  for (const [name, definition] of left) if (!isForeign(name)) block.set(name, restore(definition));
  // The loop also visits the definitions that are added here.
  for (const name of adopted) {
    block.set(name, restore(withoutAllIds(left.get(name) ?? {})));
    warn(describeParting(name));
  }
  return { ...content, ...(block.size > 0 && { [keyword]: Object.fromEntries(block) }) };
};

const describeParting = (name = ''): string =>
  `The entity has a copy of its own of "${name}" now. The definition itself is as it was.`;

const listBlock = (schema: JsonSchema, keyword: string): ReadonlyMap<string, JsonSchema> =>
  new Map(isRecord(schema[keyword]) ? listNamedSchemas(schema[keyword]) : []);

const indexByGuid = (schema: JsonSchema): ReadonlyMap<unknown, JsonSchema> => {
  const index = new Map<unknown, JsonSchema>();
  mapJsonSchema(schema, (node) => {
    if (node['GUID']) index.set(node['GUID'], node);
    return node;
  });

  return index;
};
