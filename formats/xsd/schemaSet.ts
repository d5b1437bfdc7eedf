import { getTargetText } from '../../config/texts/getText.ts';
import { createPlacedWarnings, type SourceText } from '../reading/placedWarnings.ts';
import type { ReadRequest, ReadWarning } from '../reading/reader.ts';
import { createReadFailure, getPlaceAt, isReadFailure } from '../reading/readFailure.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import { builtInTypes } from './builtInTypes.ts';
import { childOf, childrenOf, descendantsOf, parseXml, splitName, type XmlNode } from './xmlTree.ts';

/**
 * A schema with everything that it includes and imports. Types may be used before they are declared, so all are
 * collected first.
 */
export interface SchemaSet {
  /** The global declarations of all files. */
  readonly declarations: readonly XmlNode[];
  readonly nodes: readonly XmlNode[];
  /** Finds what a name in a node refers to. Nothing for the types of XML Schema itself. */
  readonly find: (category: Category, name: string, at: XmlNode) => XmlNode | undefined;
  /** The namespace in which the node's schema declares everything. */
  readonly getTargetNamespace: (node: XmlNode) => string | undefined;
  /** Gives a warning once for each node, however often a type is used. */
  readonly warn: (at: XmlNode, warning: ReadWarning) => void;
  readonly warnings: readonly ReadWarning[];
}

type Category = 'element' | 'attribute' | 'type' | 'group' | 'attributeGroup';

interface Schema extends SourceText {
  readonly root: XmlNode;
}

export const loadSchemaSet = async (request: ReadRequest): Promise<SchemaSet> => {
  const { target, file } = request;
  const first = await loadSchema(request, file);
  const schemas = new Map([[file.path, first]]);
  const schemaOfNode = new Map<XmlNode, Schema>();
  const { warnings, warnAt } = createPlacedWarnings(first);
  const warn: SchemaSet['warn'] = (at, warning) => warnAt(schemaOfNode.get(at) ?? first, at.offset, warning);

  // The loop also visits the schemas that are added here.
  for (const schema of schemas.values()) {
    for (const node of descendantsOf(schema.root)) schemaOfNode.set(node, schema);
    for (const node of schema.root.children.filter(({ name }) => inclusions.has(name))) {
      const { schemaLocation: location } = node.attributes;
      try {
        const other = location ? await schema.file.open(location) : schema.file;
        if (!schemas.has(other.path)) schemas.set(other.path, await loadSchema(request, other));
      } catch (error) {
        if (!isReadFailure(error)) throw error;
        const values = { location: location ?? '', reason: error.message };
        warn(node, { message: getTargetText(target, 'READING_XSD___FILE_LEFT_OUT', values), skipped: 'schema' });
      }
    }
  }

  const nodes = [...schemaOfNode.keys()];
  for (const node of nodes.filter(isWithoutCounterpart)) {
    warn(node, {
      message: getTargetText(target, 'READING_XSD___NOT_READ', { name: node.name }),
      skipped: 'declaration',
    });
  }
  return {
    ...indexDeclarations([...schemas.values()].map(({ root }) => root)),
    getTargetNamespace: (node) => schemaOfNode.get(node)?.root.attributes['targetNamespace'],
    nodes,
    warn,
    warnings,
  };
};

/** The text of a node's annotations, without the indentation that it has in the file. */
export const getDescription = (node: XmlNode | undefined): string | undefined => {
  const all = childrenOf(childOf(node, 'annotation'), 'documentation');
  const described = all.filter(({ attributes }) => attributes['source'] === 'description');
  const lines = (described.length > 0 ? described : all).flatMap(({ text }) => text.trim().split('\n'));

  return lines.map((line) => line.trim()).join('\n') || undefined;
};

const inclusions: ReadonlySet<string> = new Set(['include', 'import', 'redefine', 'override']);

const isWithoutCounterpart = ({ name, namespace }: XmlNode): boolean =>
  isOfXmlSchema(namespace) && ['notation', 'assert', 'assertion', 'alternative'].includes(name);

/** Drafts of the standard had other years in their address. */
const isOfXmlSchema = (namespace = ''): boolean => /^http:\/\/www\.w3\.org\/[\d/]+XMLSchema$/.test(namespace);

const loadSchema = async ({ target }: ReadRequest, file: SourceFile): Promise<Schema> => {
  const title = getTargetText(target, 'MODAL_WINDOW___ERROR_READING_XSD_FILE');
  const text = await file.readText();
  if (text.trim() === '') throw createReadFailure(getTargetText(target, 'READING___EMPTY_FILE'), { title });

  const root = parseXml(text);
  if ('fault' in root) {
    const sentence = root.isTooDeep
      ? getTargetText(target, 'READING___TOO_DEEP')
      : getTargetText(target, 'READING_XSD___NOT_XML', { fault: root.fault });
    throw createReadFailure(sentence, { title, place: root.place });
  }
  if (root.name === 'schema') return { file, text, root };

  const message = getTargetText(target, 'READING_XSD___NOT_A_SCHEMA', { name: root.name });
  throw createReadFailure(message, { title, place: getPlaceAt(text, root.offset) });
};

const indexDeclarations = (roots: readonly XmlNode[]): Pick<SchemaSet, 'declarations' | 'find'> => {
  // If several have the same name, the first counts: a file comes before those that it includes or redefines.
  const byName = new Map<string, XmlNode[]>();
  // A schema without a namespace gets that of the including one, and many files are careless about theirs.
  const byLocalName = new Map<string, XmlNode[]>();
  const redefinitions = new Map<XmlNode, XmlNode>();
  for (const root of roots) {
    const redefined = root.children.filter(({ name }) => inclusions.has(name)).flatMap(({ children }) => children);
    for (const node of redefined) for (const below of descendantsOf(node)) redefinitions.set(below, node);

    for (const node of [...redefined, ...root.children]) {
      if (!node.attributes['name'] || node.name === 'notation') continue;

      const local = `${node.name.endsWith('Type') ? 'type' : node.name} ${node.attributes['name']}`;
      const qualified = `${local} ${root.attributes['targetNamespace'] ?? ''}`;
      byName.set(qualified, [...(byName.get(qualified) ?? []), node]);
      byLocalName.set(local, [...(byLocalName.get(local) ?? []), node]);
    }
  }

  return {
    declarations: [...byName.values()].flatMap((same) => same.slice(0, 1)),
    find: (category, name, at) => {
      const { prefix, local } = splitName(name);
      const namespace = at.scope.get(prefix) ?? '';
      const isBuiltIn = category === 'type' && isOfXmlSchema(namespace) && (prefix !== '' || builtInTypes.has(local));
      const same =
        byName.get(`${category} ${local} ${namespace}`) ?? (isBuiltIn ? [] : byLocalName.get(`${category} ${local}`));
      // A redefinition extends what it replaces, and refers to that by their common name.
      const around = at.name === 'element' ? undefined : redefinitions.get(at);
      return same?.[around ? same.indexOf(around) + 1 : 0];
    },
  };
};
