import type { TargetConfigs } from '../../config/target.ts';
import { isRecord, omit, recordOrEmpty, textOf } from '../../model/objects.ts';
import { rewordForDraft } from '../../modelling/adapters/jsonSchemaDraft.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { isReadFailure } from '../reading/readFailure.ts';
import { getNameWithoutExtension, type SourceFile } from '../reading/sourceFile.ts';
import {
  resolvePointer,
  getDraftOfSchema,
  getPointerSteps,
  type JsonSchema,
  mapJsonSchema,
  documentKeywords,
} from '../jsonSchema/jsonSchema.ts';
import { findAnchor, resolveAddresses } from '../jsonSchema/resolveAddresses.ts';
import { getNotation, loadContent } from './loadContent.ts';

export interface Bundle {
  readonly schema: JsonSchema;
  /** Where the definitions came from other files, by their names: the whole path, "#", and the pointer. */
  readonly origins: ReadonlyMap<string, string>;
}

/**
 * Adds everything to a schema's definitions that it refers to in the files beside it and in the meta-schemas.
 * References to the web, and to files that can't be read, stay as they are: they are reported when the schema is read.
 */
export const bundleSchema = async (target: TargetConfigs, root: SourceFile, given: JsonSchema): Promise<Bundle> => {
  const schema = resolveAddresses(given);
  const own = recordOrEmpty(schema['definitions']);
  const taken = Object.keys({ ...own, ...(isRecord(schema['$defs']) && schema['$defs']) });
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: taken.map((name) => ({ id: name, name })) });
  const contents = new Map<string, unknown>([[root.path, schema]]);
  const copies = new Map<string, { readonly name: string; readonly file: SourceFile; readonly schema: JsonSchema }>();

  const relocate = async ($ref: string, from: SourceFile): Promise<string> => {
    const [address = '', fragment = ''] = $ref.split('#');
    const file = address ? await openNamed(from, address, contents.get(from.path)) : from;
    if (file.path === root.path) return `#${fragment}`;

    if (!contents.has(file.path)) {
      const content = await loadContent(target, file, getNotation(file, 'json'));
      contents.set(file.path, isRecord(content) ? resolveAddresses(content) : content);
    }
    const content = contents.get(file.path);
    const isName = fragment !== '' && !fragment.startsWith('/');
    const pointer = isName && isRecord(content) ? findAnchor(content, fragment) : fragment;
    const steps = pointer ? getPointerSteps(`#${pointer}`) : [];
    const found = resolvePointer(content, steps);
    if (!isRecord(found) || pointer === undefined) return $ref;

    const key = `${file.path}#${pointer}`;
    const wanted = (steps.at(-1) ?? getNameWithoutExtension(file.name)).replace(/[/~%#]/g, '_');
    const copy = copies.get(key) ?? { name: makeUnique(wanted), file, schema: omit(found, documentKeywords) };
    copies.set(key, copy);
    return `#/definitions/${copy.name}`;
  };

  const rewrite = async (given: JsonSchema, from: SourceFile): Promise<JsonSchema> => {
    const moved = new Map<unknown, string>();
    for (const $ref of listReferences(given)) {
      const isInRoot = from === root && $ref.startsWith('#');
      const kept = (error: unknown) => (isReadFailure(error) ? $ref : Promise.reject(error));
      if (!isInRoot) moved.set($ref, await relocate($ref, from).catch(kept));
    }
    return mapJsonSchema(given, (node) =>
      moved.has(node['$ref']) ? { ...node, $ref: moved.get(node['$ref']) } : node,
    );
  };

  const bundled = await rewrite(schema, root);
  const added: [string, JsonSchema][] = [];
  // The loop also visits the copies that are added here.
  for (const copy of copies.values()) {
    added.push([copy.name, withLimitsAsIn(schema, await rewrite(copy.schema, copy.file))]);
  }
  // Meta-schemas never change, so their origins aren't needed.
  const origins = new Map(
    [...copies].flatMap(([key, { name }]) => (isOfMetaSchema(key) ? [] : [[name, key] as const])),
  );
  if (added.length === 0) return { schema: bundled, origins };

  const definitions = { ...(isRecord(bundled['definitions']) && bundled['definitions']), ...Object.fromEntries(added) };
  return { schema: { ...bundled, definitions }, origins };
};

/**
 * Opens a schema that is referred to by its address. Schemas that are published together have their files in the same
 * places as their addresses.
 */
const openNamed = async (from: SourceFile, address: string, content: unknown): Promise<SourceFile> => {
  const base = isRecord(content) ? textOf(content['$id'] ?? content['id'])?.replace(/#.*/, '') : undefined;
  const own = URL.parse(base ?? '');
  const named = URL.parse(address, base);
  if (own && own.href === named?.href) return from;

  const metaSchema = named && isOfMetaSchema(named.href) && (await import('./metaSchemas.ts')).findMetaSchema(named);
  if (metaSchema) return metaSchema;
  if (!own || !named || own.host !== named.host || own.protocol !== named.protocol) return from.open(address);

  const folders = own.pathname.split('/').slice(0, -1);
  const steps = named.pathname.split('/');
  const parted = folders.findIndex((folder, index) => folder !== steps[index]);
  const shared = parted === -1 ? folders.length : parted;
  const path = '../'.repeat(folders.length - shared) + steps.slice(shared).join('/');
  // An address need not have the extension of its file.
  return from.open(path).catch(() => from.open(path + from.name.replace(/^[^.]*/, '')));
};

/**
 * Another file may use another draft. Exclusive limits are the only thing that two drafts write in contradicting ways.
 */
const withLimitsAsIn = (root: JsonSchema, copy: JsonSchema): JsonSchema =>
  mapJsonSchema(copy, (node) =>
    'exclusiveMinimum' in node || 'exclusiveMaximum' in node
      ? rewordForDraft(node, getDraftOfSchema(root) ?? 'draft-04')
      : node,
  );

const isOfMetaSchema = (address: string): boolean => /^https?:\/\/json-schema\.org\//.test(address);

const listReferences = (schema: JsonSchema): ReadonlySet<string> => {
  const references = new Set<string>();
  mapJsonSchema(schema, (node) => {
    if (typeof node['$ref'] === 'string') references.add(node['$ref']);
    return node;
  });
  return references;
};
