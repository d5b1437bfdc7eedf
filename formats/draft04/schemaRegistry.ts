/*
 * Keeps schemas by their address and notes, for each node it visits, the id that references in it
 * are relative to. `register` has to run before `get` or `getBase` can answer for a schema. The
 * meta-schema goes in at creation, so its ids are taken first.
 */
import metaSchema from 'ajv-draft-04/dist/refs/json-schema-draft-04.json' with { type: 'json' };
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import { isRecord } from '../../model/objects.ts';
import { normaliseId, resolveAddress, splitAddress } from './addresses.ts';
import type { Schema } from './evaluation.ts';

/** The schemas that references can lead to. The first schema of an id stays. */
export interface SchemaRegistry {
  register(schema: Schema, id: string): void;
  get(id: string): Schema | undefined;
  /** The nearest id above the node, which its reference is relative to. */
  getBase(node: Schema): string | undefined;
}

export const createSchemaRegistry = (): SchemaRegistry => {
  const schemas = new Map<string, Schema>();
  // Goes by identity, so a copy of a registered node has no base.
  const bases = new WeakMap<Schema, string>();
  const store = (id: string, schema: Schema) => {
    if (splitAddress(id).baseUri !== '' && !schemas.has(id)) schemas.set(id, schema);
  };

  const register: SchemaRegistry['register'] = (root, id) => {
    store(normaliseId(id), root);
    const visit = (node: unknown, above: string): void => {
      if (Array.isArray(node)) return node.forEach((element) => visit(element, above));
      if (!isRecord(node)) return;

      // `id` must be text, because under `properties` a member called `id` is a schema.
      const { id: ownId, $ref } = node;
      // Beside a reference, all other keywords are ignored.
      const hasId = typeof ownId === 'string' && typeof $ref !== 'string' && !(node === root && ownId === id);
      const base = hasId ? resolveAddress(above, ownId) : above;
      if (hasId) store(base, node);
      bases.set(node, base);
      // Values listed in an `enum` are data, so an `id` inside them must not be stored.
      for (const [key, member] of Object.entries(node))
        if (key !== 'enum' || !Array.isArray(member)) visit(member, base);
    };
    visit(root, normaliseId(id));
  };

  const get = (id: string): Schema | undefined => {
    const { baseUri, fragment } = splitAddress(normaliseId(id));
    const stored = schemas.get(baseUri + fragment);
    if (stored || !fragment.startsWith('#/')) return stored;

    const steps = withoutEscapes(fragment).slice(2).split('/');
    // If the document is unknown the walk starts at undefined and stays there.
    const found = steps.reduce<unknown>(findNext, schemas.get(`${baseUri}#`));
    return isRecord(found) ? found : undefined;
  };

  register(metaSchema, metaSchema.id);
  return {
    register,
    get,
    getBase: (node) => bases.get(node),
  };
};

const findNext = (node: unknown, step: string): unknown => {
  // The order matters: `~01` means `~1`, and the other way round it would become a slash.
  const key = step.replaceAll('~1', '/').replaceAll('~0', '~');
  return typeof node === 'object' && node !== null && Object.hasOwn(node, key) ? Reflect.get(node, key) : undefined;
};
