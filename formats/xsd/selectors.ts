import { findComplexType } from './members.ts';
import type { SchemaSet } from './schemaSet.ts';
import { childrenOf, splitName, type XmlNode } from './xmlTree.ts';

/** The elements that a selector reaches from its owner: "people/*", ".//m:order | m:draft". */
export const selectElements = (schemas: SchemaSet, owner: XmlNode, xpath = ''): readonly XmlNode[] => {
  const below = (element: XmlNode): readonly XmlNode[] => listMembers(schemas, element).filter(isElement);
  const follow = (path: string): readonly XmlNode[] => {
    const starts = new Set([owner]);
    // The loop also reaches the elements that it adds.
    if (/^\s*\.\s*\/\//.test(path)) for (const start of starts) for (const each of below(start)) starts.add(each);

    return toNames(path).reduce(
      (found, step) => [...new Set(found.flatMap(below))].filter((each) => step === '*' || nameOf(each) === step),
      [...starts],
    );
  };

  return [...new Set(xpath.split('|').flatMap(follow))];
};

/** The declarations of the elements and attributes that may stand right inside of an element. */
export const listMembers = (schemas: SchemaSet, element: XmlNode): readonly XmlNode[] => {
  const type = findComplexType(schemas, element);
  const holders = new Set(type && [type]);
  const members: XmlNode[] = [];
  // The loop also reaches the particles, groups and base types that it adds.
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

/** For each field of a key, the names that lead to it. Of alternatives the first counts. */
export const readFieldPaths = (key: XmlNode): readonly (readonly string[])[] =>
  childrenOf(key, 'field').map(({ attributes }) => toNames(attributes['xpath']?.split('|')[0] ?? ''));

export const nameOf = ({ attributes }: XmlNode): string | undefined => attributes['name'];

export const isElement = ({ name }: XmlNode): boolean => name === 'element';

/** ".//m:order/@id" has "order" and "id". */
export const toNames = (path: string): readonly string[] =>
  path
    .split('/')
    .map((step) => splitName(step.trim().replace(/^(@|\w+::)/, '')).local)
    .filter((step) => step !== '' && step !== '.');
