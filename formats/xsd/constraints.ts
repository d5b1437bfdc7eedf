import { findComplexType } from './members.ts';
import type { SchemaSet } from './schemaSet.ts';
import { childOf, childrenOf, descendantsOf, getForeignAttribute, splitName, type XmlNode } from './xmlTree.ts';

/** Fields of an element: a key, or one end of a relationship. */
export interface Selection {
  readonly element: XmlNode | undefined;
  /** For each field the names that lead to it. */
  readonly fields: readonly (readonly string[])[];
}

export interface Key extends Selection {
  readonly node: XmlNode;
  readonly isPrimary: boolean;
}

export interface ForeignKey {
  readonly node: XmlNode;
  readonly name?: string;
  readonly parent: Selection | undefined;
  readonly child: Selection;
}

export interface Constraints {
  readonly keys: readonly Key[];
  /** Key references, then the relationships of SQL annotations. */
  readonly foreignKeys: readonly ForeignKey[];
}

export const readConstraints = (schemas: SchemaSet): Constraints => {
  const elements = schemas.nodes.filter(({ name, attributes }) => name === 'element' && attributes['name']);
  const byName = Map.groupBy([...schemas.declarations.filter(isElement), ...elements], nameOf);
  const select = (owner: XmlNode, node: XmlNode): Selection => {
    const name = toNames(childOf(node, 'selector')).at(-1);
    const candidates = byName.get(name) ?? [];
    const own = candidates.length > 2 ? descendantsOf(findComplexType(schemas, owner) ?? owner) : [];
    const element = name === undefined ? owner : (candidates.find((other) => own.includes(other)) ?? candidates[0]);
    return { element, fields: childrenOf(node, 'field').map(toNames) };
  };
  const constraintsOf = (name: string) =>
    elements.flatMap((owner) => childrenOf(owner, name).map((node) => ({ node, ...select(owner, node) })));

  const declared = [...constraintsOf('key'), ...constraintsOf('unique')].map((key) => ({
    ...key,
    isPrimary: key.node.name === 'key' || getForeignAttribute(key.node, 'PrimaryKey') === 'true',
  }));
  const keysByName = new Map(declared.map((key) => [nameOf(key.node), key]));
  const references = constraintsOf('keyref').map(({ node, ...child }) => {
    const parent = keysByName.get(splitName(node.attributes['refer'] ?? '').local);
    return { node, name: nameOf(node), parent, child };
  });

  const tables = new Map(elements.map((node) => [getForeignAttribute(node, 'relation') ?? nameOf(node), node]));
  const annotated = schemas.nodes
    .filter(({ name, attributes }) => name === 'relationship' && attributes['parent-key'])
    .map((node) => {
      const end = (side: string): Selection => ({
        element: tables.get(node.attributes[side]),
        fields: toColumns(node.attributes[`${side}-key`]),
      });
      return { node, parent: end('parent'), child: end('child') };
    });
  const annotatedKeys = elements
    .map((node) => ({
      node,
      element: node,
      fields: toColumns(getForeignAttribute(node, 'key-fields')),
      isPrimary: true,
    }))
    .filter(({ fields }) => fields.length > 0);

  return { keys: [...declared, ...annotatedKeys], foreignKeys: [...references, ...annotated] };
};

const isElement = ({ name }: XmlNode): boolean => name === 'element';

const nameOf = ({ attributes }: XmlNode): string | undefined => attributes['name'];

const toColumns = (list = ''): Selection['fields'] => (list.match(/\S+/g) ?? []).map((name) => [name]);

/** The names along a path: ".//m:order/@id" has "order" and "id". Of alternatives the first counts. */
const toNames = (node: XmlNode | undefined): readonly string[] =>
  (node?.attributes['xpath']?.split('|')[0] ?? '')
    .split('/')
    .map((step) => step.trim().replace(/^.*[@:]/, ''))
    .filter((step) => step !== '' && step !== '.');
