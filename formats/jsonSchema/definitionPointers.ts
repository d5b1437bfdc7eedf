import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { isRecord, omit, textOf } from '../../model/objects.ts';
import { isMultipleStructureField } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getDefinitionPrefixByReferenceType } from '../../modelling/references/definitions.ts';
import { getDefinitionsBlock } from '../../modelling/structure.ts';
import { groupChildren, isOneSchemaForAllItems } from './children.ts';
import { getPointerSteps, type JsonSchema, mapSubschemas, toPointerStep } from './jsonSchema.ts';
import { draftWords } from './keywords.ts';
import { getLinkBesideId } from './linkBesideId.ts';
import type { Writing } from './writing.ts';

/**
 * The `$ref` of a reference. Nothing if the schema can't point to its definition, which then is written in its place.
 */
export const getPointer = (reference: TreeItem, writing: Writing): string | undefined => {
  const { target, model, root, copiedScopes, schemaDraftVersion: draft, seenFromFile: getSeen } = writing;
  const { refType, refIdPath = [], referenceDiff } = reference;
  if (refType !== 'internal' && refType !== 'model' && refType !== 'external') return undefined;
  // Fields were added, changed or removed below the reference: no `$ref` can say that.
  if (referenceDiff) return undefined;

  const block = refType === 'internal' ? root.definitions : getDefinitionsBlock(model, refIdPath);
  const [, , id = '', ...below] = refIdPath;
  const definition = indexById(block?.properties).get(id);
  if (!definition) return undefined;

  // An update has found the file without the definition, so the schema has the content that the model still knows.
  const address = `${definition.link}${definition.fieldRelativePath}`;
  if (getSeen && refType === 'external' && model.externalDefinitions?.missedFilePaths?.includes(address)) {
    writing.warn(getText('SCRIPTS___DEFINITION_IS_GONE', { address }));
    return undefined;
  }

  const steps = getNameByPath({ target, item: definition, path: below, draft });
  if (copiedScopes.includes(refType)) return [getOwnPointer(definition, writing), ...steps].join('/');

  const inScope = [getDefinitionPrefixByReferenceType(refType), draftWords[draft].definitions];
  const link = getLinkBesideId(getExternalLink(getSeen?.(definition) ?? definition), definition, writing);
  // A person who only looks at the schema has the model open beside it.
  if (getSeen && (!link || definition.fileType !== 'jsonSchema')) writing.warn(getText('SCRIPTS___LOST_REFERENCES'));
  const start = link ?? [...inScope, toPointerStep(getNameInDatabase(definition))].join('/');
  return [start, ...steps].join('/');
};

/**
 * The pointer to a definition in the schema's own block, where it will be added. Definitions of two scopes may have the
 * same name.
 */
export const getOwnPointer = (definition: TreeItem, writing: Writing): string => {
  const { root, needed, takenNames, schemaDraftVersion } = writing;
  let name = needed.get(definition);
  if (name === undefined) {
    const wanted = getNameInDatabase(definition) || 'definition';
    const isOwn = indexById(root.definitions?.properties).has(definition.id);
    name = wanted;
    for (let count = 1; !isOwn && takenNames.has(name); count += 1) name = `${wanted}_${count}`;
    takenNames.add(name);
    needed.set(definition, name);
  }

  return `#/${draftWords[schemaDraftVersion].definitions}/${toPointerStep(name)}`;
};

/** The address of a definition in another file. A schema written from that file has it under its technical name. */
export const getExternalLink = ({
  link,
  fileType,
  fieldRelativePath = '',
  name,
  code,
}: Definition): string | undefined => {
  if (!link || !fileType) return undefined;

  const steps = fieldRelativePath.replace(/^#/, '').split('/');
  const isRenamed = code && getPointerSteps(`#/${steps.at(-1)}`)[0] === name;
  const pointer = (isRenamed ? steps.with(-1, toPointerStep(code)) : steps).join('/').replaceAll(/%2F/gi, '~1');
  // Without this, the pointer to a whole file would mean a member without a name.
  return `${toAddress(link)}${pointer.replace(/^\/$/, '') && `#${pointer}`}`;
};

const toAddress = (link: string): string => {
  if (/^[a-z][\w+.-]+:/i.test(link)) return link;
  const path = link.replaceAll('\\', '/').replaceAll(/[\s#%?]/g, encodeURIComponent);

  return /^(?:[a-z]:)?\//i.test(path) ? `file://${path.startsWith('/') ? '' : '/'}${path}` : path;
};

interface PathInItem {
  readonly target: TargetConfigs;
  readonly item: TreeItem;
  readonly path: IdPath;
  readonly draft: JsonSchemaDraft;
}

/** The steps of a JSON Pointer from the schema of an item down to that of an item inside of it. */
const getNameByPath = ({ path: [id = '', ...rest], ...place }: PathInItem): readonly string[] => {
  const child = indexById(place.item.properties).get(id);
  if (!child) return [];
  // The schema has no node for such a part: its children are written as those of the field.
  if (isMultipleStructureField(child)) {
    return getNameByPath({ ...place, item: { ...place.item, properties: child.properties }, path: rest });
  }

  return [...getSteps(child, place), ...getNameByPath({ ...place, item: child, path: rest })];
};

const getSteps = (child: Field, { target, item, draft }: Omit<PathInItem, 'path'>): readonly string[] => {
  if (item.type === 'choice') return item.choice === 'not' ? [] : [String(item.properties?.indexOf(child))];
  if (child.type === 'conditional') return [];
  if (child.choice ?? child.conditional) return [String(child.choice ?? child.conditional)];

  const children = groupChildren(target, item);
  if (!children.items.includes(child)) {
    return [child.isPatternField ? 'patternProperties' : 'properties', toPointerStep(getNameInDatabase(child))];
  }
  return isOneSchemaForAllItems(item, children, draft)
    ? ['items']
    : [draftWords[draft].positions, String(children.positions.indexOf(child))];
};

/** Below a subschema with an id of its own, "#" means that subschema. References there must name the root. */
export const handleJsonReferenceInJsonSubSchemas = (schema: JsonSchema, draft: JsonSchemaDraft): JsonSchema => {
  const words = draftWords[draft];
  const rootId = textOf(schema[words.id])?.replace(/#$/, '');
  if (!isRecord(schema[words.definitions])) return schema;
  if (!rootId) return mapSubschemas(schema, (child) => withoutBarriers(child, words.id));

  const fix = (node: JsonSchema, rootAddress: string | undefined): JsonSchema => {
    const id = textOf(node[words.id]);
    const inside = id && !id.startsWith('#') ? seenFrom(id, rootAddress ?? rootId) : rootAddress;
    const fixed = mapSubschemas(node, (child) => fix(child, inside));
    const $ref = textOf(node['$ref']);
    return inside && $ref?.startsWith('#/') ? { ...fixed, $ref: inside + $ref } : fixed;
  };
  return mapSubschemas(schema, (child) => fix(child, undefined));
};

/** A root without an id can't be named, so ids between it and its references are removed. */
const withoutBarriers = (node: JsonSchema, idKeyword: string): JsonSchema => {
  const id = textOf(node[idKeyword]);
  const isBarrier = id && !id.startsWith('#') && JSON.stringify(node).includes('"$ref":"#/');

  return mapSubschemas(isBarrier ? omit(node, [idKeyword]) : node, (child) => withoutBarriers(child, idKeyword));
};

const seenFrom = (id: string, rootAddress: string): string => {
  if (URL.canParse(rootAddress) || rootAddress.startsWith('/')) return rootAddress;
  const fromItsFolder = rootAddress.startsWith('../') ? rootAddress : (rootAddress.split('/').at(-1) ?? '');

  return '../'.repeat(id.split('/').length - 1) + fromItsFolder;
};
