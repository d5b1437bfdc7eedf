/*
 * Collects keys and foreign keys from a set of XML schemas, both from `key`, `unique` and `keyref`
 * and from database annotations. Selectors are resolved from the element that owns the constraint,
 * and key references are then matched with the declared keys by name. Annotated keys and
 * relationships are found by table name instead, and follow the declared ones in the result.
 */
import type { SchemaSet } from './schemaSet.ts';
import { isElement, listMembers, nameOf, readFieldPaths, selectElements, toNames } from './selectors.ts';
import { childOf, childrenOf, getForeignAttribute, splitName, type XmlNode } from './xmlTree.ts';

/** Fields of an element: a key, or one end of a relationship. */
export interface Selection {
  /**
   * Undefined if neither the path nor a name leads to an element.
   */
  readonly element: XmlNode | undefined;
  /** The path of names for each field. */
  readonly fields: readonly (readonly string[])[];
}

interface Key extends Selection {
  readonly node: XmlNode;
  readonly isPrimary: boolean;
}

interface ForeignKey {
  readonly node: XmlNode;
  readonly name?: string;
  /**
   * Undefined if a key reference names a key that wasn't declared.
   */
  readonly parent: Selection | undefined;
  readonly child: Selection;
}

export interface Constraints {
  /** One key for each element that a selector matches. */
  readonly keys: readonly Key[];
  /** Key references, and then the relationships of annotations. */
  readonly foreignKeys: readonly ForeignKey[];
}

export const readConstraints = (schemas: SchemaSet): Constraints => {
  const elements = schemas.nodes.filter((node) => isElement(node) && nameOf(node));
  // Declarations come first, so the fallback in `select` prefers them to other elements with the
  // same name.
  const byName = Map.groupBy([...schemas.declarations.filter(isElement), ...elements], nameOf);
  const select = (owner: XmlNode, node: XmlNode): readonly Selection[] => {
    const [xpath = '', fields] = [childOf(node, 'selector')?.attributes['xpath'], readFieldPaths(node)];
    // Compares just the first name of the first field. It matters only if a path reaches several
    // elements: those without such a member are dropped, while a single match is kept unchecked.
    const hasKey = (element: XmlNode) => listMembers(schemas, element).some((each) => nameOf(each) === fields[0]?.[0]);
    const reached = selectElements(schemas, owner, xpath);
    const found = reached.length > 1 ? reached.filter(hasKey) : reached;
    // A path may also name an element that only substitutes for a member.
    return (found.length > 0 ? found : [byName.get(toNames(xpath).at(-1))?.[0]]).map((element) => ({
      element,
      fields,
    }));
  };
  const constraintsOf = (name: string) =>
    elements.flatMap((owner) =>
      childrenOf(owner, name).flatMap((node) => select(owner, node).map((selection) => ({ node, ...selection }))),
    );

  // A `unique` counts as primary only if its annotation says so, a `key` does without one.
  const declared = [...constraintsOf('key'), ...constraintsOf('unique')].map((key) => ({
    ...key,
    isPrimary: key.node.name === 'key' || getForeignAttribute(key.node, 'PrimaryKey') === 'true',
  }));
  // A key has one entry for each element it selects, so a name can lead to several. A reference
  // with two parents and three children becomes six foreign keys.
  const keysByName = Map.groupBy(declared, (key) => nameOf(key.node));
  const references = constraintsOf('keyref').flatMap(({ node, ...child }) => {
    // The prefix of `refer` is ignored. The list with undefined keeps a reference whose key is
    // unknown.
    const parents = keysByName.get(splitName(node.attributes['refer'] ?? '').local) ?? [undefined];
    return parents.map((parent) => ({ node, name: nameOf(node), parent, child }));
  });
  const annotated = readAnnotations(schemas, elements);

  return { keys: [...declared, ...annotated.keys], foreignKeys: [...references, ...annotated.foreignKeys] };
};

/**
 * Reads the keys of schemas that are mapped to a database, which are written as annotations: `sql:relationship`,
 * `msdata:Relationship`.
 */
const readAnnotations = ({ nodes }: SchemaSet, elements: readonly XmlNode[]): Constraints => {
  // The annotated table name wins over the element's own. If two elements share a name, the last
  // one is used.
  const tables = new Map(elements.map((node) => [getForeignAttribute(node, 'relation') ?? nameOf(node), node]));
  // Accepts both spellings: a plain `parent-key`, or a `parentkey` with a foreign prefix.
  const endOf = (node: XmlNode, side: string): Selection => ({
    element: tables.get(node.attributes[side] ?? getForeignAttribute(node, side)),
    fields: toColumns(node.attributes[`${side}-key`] ?? getForeignAttribute(node, `${side}key`)),
  });

  // Elements without key fields and relationships without parent columns are left out, but a child
  // may lack its columns.
  return {
    keys: elements
      .map((node) => ({
        node,
        element: node,
        fields: toColumns(getForeignAttribute(node, 'key-fields')),
        isPrimary: true,
      }))
      .filter(({ fields }) => fields.length > 0),
    foreignKeys: nodes
      .filter(({ name }) => name.toLowerCase() === 'relationship')
      .map((node) => ({ node, parent: endOf(node, 'parent'), child: endOf(node, 'child') }))
      .filter(({ parent }) => parent.fields.length > 0),
  };
};

/**
 * "OrderID ProductID" becomes two paths of one name each, and a missing attribute gives an empty
 * list.
 */
const toColumns = (list = ''): Selection['fields'] => (list.match(/\S+/g) ?? []).map((name) => [name]);
