import { memoize } from '../../common/memoize.ts';
import { findComplexType } from './members.ts';
import type { SchemaSet } from './schemaSet.ts';
import { childrenOf, splitName, type XmlNode } from './xmlTree.ts';

/**
 * The elements that a selector matches from its owner: "people/*", ".//m:order
 * m:draft".
 */
export const selectElements = (schemas: SchemaSet, owner: XmlNode, xpath = ''): readonly XmlNode[] => {
  const { inside, atAnyDepth } = getLookups(schemas);
  const findElements = (path: string): readonly XmlNode[] =>
    toNames(path).reduce<readonly XmlNode[]>(
      (found, step, index) => {
        const lookUp = index === 0 && /^\s*\.\s*\/\//.test(path) ? atAnyDepth : inside;
        return [...new Set(found.flatMap((element) => lookUp(element).get(step) ?? []))];
      },
      [owner],
    );

  return [...new Set(xpath.split('|').flatMap(findElements))];
};

/** The elements below an element by their names, and all of them under "*". A root may have thousands of keys. */
const getLookups = memoize((schemas: SchemaSet) => {
  const below = memoize((element: XmlNode) => listMembers(schemas, element).filter(isElement));
  const byName = (elements: readonly XmlNode[]) =>
    new Map<unknown, readonly XmlNode[]>(Map.groupBy(elements, nameOf)).set('*', elements);

  return {
    inside: memoize((element: XmlNode) => byName(below(element))),
    atAnyDepth: memoize((element: XmlNode) => {
      const all = new Set(below(element));
      // The loop also visits the elements that are added here.
      for (const above of all) for (const each of below(above)) all.add(each);
      return byName([...all]);
    }),
  };
});

/** The declarations of the elements and attributes directly inside of an element. */
export const listMembers = (schemas: SchemaSet, element: XmlNode): readonly XmlNode[] => {
  const type = findComplexType(schemas, element);
  const holders = new Set(type && [type]);
  const members: XmlNode[] = [];
  // The loop also visits the particles, groups and base types that are added here.
  for (const holder of holders) {
    for (const node of holder.children) {
      const { name, attributes } = node;
      const named = attributes['ref'] ?? attributes['base'] ?? '';
      if (name === 'element' || name === 'attribute') members.push(schemas.find(name, named, node) ?? node);
      else if (name !== 'annotation') holders.add(node);

      const category = name === 'extension' ? 'type' : name === 'group' || name === 'attributeGroup' ? name : undefined;
      const included = category && schemas.find(category, named, node);
      if (included) holders.add(included);
    }
  }
  return members;
};

/** The path of names for each field of a key. If there are alternatives, the first counts. */
export const readFieldPaths = (key: XmlNode): readonly (readonly string[])[] =>
  childrenOf(key, 'field').map(({ attributes }) => toNames(attributes['xpath']?.split('|')[0] ?? ''));

export const nameOf = ({ attributes }: XmlNode): string | undefined => attributes['name'];

export const isElement = ({ name }: XmlNode): boolean => name === 'element';

/** ".//m:order/@id" gives "order" and "id". */
export const toNames = (path: string): readonly string[] =>
  path
    .split('/')
    .map((step) => splitName(step.trim().replace(/^(@|\w+::)/, '')).local)
    .filter((step) => step !== '' && step !== '.');
