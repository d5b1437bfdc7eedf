import { getNewGuid, type Id } from '../../model/ids.ts';
import { type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { getDescription, type SchemaSet } from './schemaSet.ts';
import { draftNamedValue, draftSimpleType, toValue, type Typing, warnOfUnknownName } from './simpleTypes.ts';
import { childOf, childrenOf, getForeignAttribute, splitName, type XmlNode } from './xmlTree.ts';

export interface Drafting extends Typing {
  /** A reference to the definition of a declaration. Nothing is worked out for it here, so recursion is harmless. */
  readonly refer: (declaration: XmlNode) => FieldDraft;
  /** The elements that become entities. */
  readonly entities: ReadonlyMap<XmlNode, Id>;
  readonly isNormalizing: boolean;
  /** By the id of a field: the element or attribute that it was made of. */
  readonly origins: Map<Id, Origin>;
  /** Set while base types and groups are written out in place: those that have been, for each is taken once. */
  readonly inlined?: Set<XmlNode>;
  readonly isInherited?: boolean;
  /** What the sequences, choices and groups around say about each of their members. */
  readonly isOptional?: boolean;
  readonly isRepeated?: boolean;
}

export interface Origin {
  readonly declaration: XmlNode;
  readonly isRepeated: boolean;
  readonly isInherited: boolean;
}

/** What a global declaration holds, without a name. */
export const draftDeclaration = (drafting: Drafting, node: XmlNode): FieldDraft => {
  const draft = ['element', 'attribute'].includes(node.name)
    ? draftContent(drafting, node)
    : node.name === 'simpleType'
      ? draftSimpleType(drafting, node)
      : draftComplexType(drafting, node);

  return withValues(draft, describe(node));
};

export const draftComplexType = (drafting: Drafting, type: XmlNode): FieldDraft => {
  const holder = childOf(childOf(type, 'simpleContent', 'complexContent'), 'extension', 'restriction') ?? type;
  const hasWildcard = (node: XmlNode): boolean =>
    node.children.some((child) => /^any(Attribute)?$/.test(child.name) || (isParticle(child) && hasWildcard(child)));

  return {
    kind: 'document',
    children: draftMembers(drafting, type),
    values: { ...describe(type), ...(hasWildcard(holder) && { additionalProperties: true }) },
  };
};

/** The complex type of an element, its own or a named one. */
export const findComplexType = (schemas: SchemaSet, start: XmlNode): XmlNode | undefined => {
  const element = findTypedElement(schemas, start);
  const { type } = element.attributes;
  const own = type ? schemas.find('type', type, element) : childOf(element, 'complexType');

  return own?.name === 'complexType' ? own : undefined;
};

/** An element that tells no type has that of the head of its group. */
const findTypedElement = ({ find }: SchemaSet, start: XmlNode): XmlNode => {
  const passed = new Set([start]);
  // The loop also reaches the heads that it adds.
  for (const element of passed) {
    const { type, substitutionGroup = '' } = element.attributes;
    if (type || childOf(element, 'complexType', 'simpleType')) return element;
    passed.add(find('element', substitutionGroup, element) ?? element);
  }
  return start;
};

const draftMembers = (drafting: Drafting, type: XmlNode): readonly FieldDraft[] => {
  const derivation = childOf(childOf(type, 'simpleContent', 'complexContent'), 'extension', 'restriction');
  const holder = derivation ?? type;
  const attributes = childrenOf(holder, 'attribute')
    .filter((node) => node.attributes['use'] !== 'prohibited')
    .map((node) => draftMember({ ...drafting, isOptional: false, isRepeated: false }, node));
  const content = holder.children.filter(isParticle).flatMap((node) => draftParticle(drafting, node));
  const groups = childrenOf(holder, 'attributeGroup').flatMap((node) => draftParticle(drafting, node));
  // Many schemas declare a text with attributes as mixed content that has no elements.
  const isText = type.attributes['mixed'] === 'true' && content.length === 0;
  const text: readonly FieldDraft[] = isText ? [{ kind: 'string', name: 'value' }] : [];
  if (!derivation) return [...text, ...attributes, ...content, ...groups];

  const own = [...content, ...attributes, ...groups];
  const names = new Set(childrenOf(holder, 'attribute').map((node) => node.attributes['name']));
  const inherited = draftBase(drafting, type, derivation).filter(({ name }) => !name || !names.has(name));
  return [...inherited, ...own];
};

const draftBase = (drafting: Drafting, type: XmlNode, derivation: XmlNode): readonly FieldDraft[] => {
  const { base: name = '' } = derivation.attributes;
  const base = drafting.schemas.find('type', name, derivation);
  if (base?.name === 'complexType' && derivation.name === 'extension') {
    return include({ ...drafting, isInherited: true }, base);
  }

  const text = childOf(type, 'simpleContent') && { ...draftSimpleType(drafting, type), name: 'value' };
  if (!base && !text && splitName(name).local !== 'anyType') warnOfUnknownName(drafting, name, derivation);
  // A restriction repeats the elements that it keeps, but not the attributes.
  const holder = childOf(childOf(base, 'simpleContent', 'complexContent'), 'extension', 'restriction') ?? base;
  const attributes = childrenOf(holder, 'attribute').map((node) => draftMember(drafting, node));
  return [...(text ? [withValues(text, { required: true })] : []), ...attributes];
};

/** A base type or a group: its members, or a reference that is called after it. */
const include = (drafting: Drafting, declaration: XmlNode): readonly FieldDraft[] => {
  const { inlined, refer, isNormalizing, isOptional, isRepeated } = drafting;
  if (inlined?.has(declaration)) return [];
  if (inlined) {
    inlined.add(declaration);
    return draftMembers(drafting, declaration);
  }

  const reference = refer(declaration);
  const name = declaration.attributes['name'];
  if (isRepeated) return [{ kind: 'array', name, children: [reference] }];
  if (isNormalizing) return [{ kind: 'choice', choice: isOptional ? 'anyOf' : 'allOf', children: [reference] }];
  return [{ ...reference, name, values: { required: !isOptional } }];
};

const isParticle = ({ name }: XmlNode): boolean => ['sequence', 'choice', 'all', 'group'].includes(name);

const draftParticle = (outer: Drafting, node: XmlNode): readonly FieldDraft[] => {
  if (node.attributes['maxOccurs'] === '0') return [];
  if (node.name === 'element') return [draftMember(outer, node)];

  const drafting = withOccurrence(outer, node);
  if (node.name === 'choice') return draftChoice(drafting, node);
  if (node.name === 'sequence' || node.name === 'all') {
    const members = ['sequence', 'element', 'choice', 'group'].flatMap((name) => childrenOf(node, name));
    return members.flatMap((member) => draftParticle(drafting, member));
  }

  const { ref = '' } = node.attributes;
  const group = drafting.schemas.find(node.name === 'group' ? 'group' : 'attributeGroup', ref, node);
  if (!group) warnOfUnknownName(drafting, ref, node);
  return group ? include(drafting, group) : [];
};

const draftChoice = (drafting: Drafting, node: XmlNode): readonly FieldDraft[] => {
  // Groups stay references here: written out for each alternative, they could multiply without end.
  const alternatives = draftAlternatives({ ...drafting, inlined: undefined }, node);
  const children = alternatives.map((field): FieldDraft => ({ kind: 'document', children: [field] }));
  // An alternative that may be left out fits every document, so that none would be of exactly one.
  const isExclusive =
    !drafting.isRepeated && alternatives.every(({ kind, values }) => kind === 'choice' || values?.['required']);

  return children.length > 0 ? [{ kind: 'choice', choice: isExclusive ? 'oneOf' : 'anyOf', children }] : [];
};

const draftAlternatives = (drafting: Drafting, choice: XmlNode): readonly FieldDraft[] => [
  ...childrenOf(choice, 'choice').flatMap((inner) => draftAlternatives(withOccurrence(drafting, inner), inner)),
  ...['element', 'sequence', 'group']
    .flatMap((name) => childrenOf(choice, name))
    .flatMap((member) => draftParticle(drafting, member)),
];

const withOccurrence = (drafting: Drafting, { attributes: { minOccurs, maxOccurs } }: XmlNode): Drafting => ({
  ...drafting,
  isOptional: drafting.isOptional || minOccurs === '0',
  isRepeated: drafting.isRepeated || maxOccurs === 'unbounded' || Number(maxOccurs) > 1,
});

/** An element or an attribute where it is used. */
const draftMember = (outer: Drafting, node: XmlNode): FieldDraft => {
  const { isOptional, isRepeated = false, isInherited = false } = withOccurrence(outer, node);
  const { ref, name = splitName(ref ?? '').local, use, minOccurs, maxOccurs } = node.attributes;
  const isElement = node.name === 'element';
  const global = ref ? outer.schemas.find(isElement ? 'element' : 'attribute', ref, node) : undefined;
  if (ref && !global && !ref.startsWith('xml:')) warnOfUnknownName(outer, ref, node);

  const id = getNewGuid();
  const declaration = global ?? node;
  outer.origins.set(id, { declaration, isRepeated, isInherited });
  const content = global || outer.entities.has(node) ? outer.refer(declaration) : draftContent(outer, node);
  const own = { ...describe(node), required: isElement ? !isOptional : use === 'required' };
  if (!isRepeated) return withValues({ ...content, id, name }, own);

  const limits = outer.isRepeated
    ? {}
    : { minItems: Number(minOccurs ?? 1) || undefined, maxItems: Number(maxOccurs) || undefined };
  return { id, name, kind: 'array', values: { ...own, ...limits }, children: [content] };
};

const draftContent = (outer: Drafting, node: XmlNode): FieldDraft => {
  const drafting = { ...outer, inlined: undefined, isOptional: false, isRepeated: false };
  const declared = findTypedElement(outer.schemas, node);
  const [{ type }, { default: preset = node.attributes['fixed'] }] = [declared.attributes, node.attributes];
  const complex = findComplexType(outer.schemas, node);
  if (complex) return complex.attributes['name'] ? outer.refer(complex) : draftComplexType(drafting, complex);

  const [named, own] = [type && outer.schemas.find('type', type, declared), childOf(declared, 'simpleType')];
  // A reference has no default of its own.
  if (named && preset === undefined) return outer.refer(named);

  const untyped: FieldDraft = { kind: node.name === 'element' && !node.attributes['ref'] ? 'any' : 'string' };
  const value = own ? draftSimpleType(drafting, own) : type ? draftNamedValue(drafting, type, declared) : untyped;
  const [, sqlType = '', size, scale] =
    /(\w+)\s*\(\s*(\d+)\s*(?:,\s*(\d+))?/.exec(getForeignAttribute(node, 'datatype') ?? '') ?? [];
  return withValues(value, {
    ...(preset !== undefined && { default: toValue(value, preset) }),
    ...(/char|binary/i.test(sqlType) && { maxLength: Number(size) }),
    ...(/decimal|numeric/i.test(sqlType) && { precision: Number(size), scale: Number(scale ?? 0) }),
  });
};

const describe = (node: XmlNode): Values => {
  const [description, schemaId] = [getDescription(node), node.attributes['id']];

  return { ...(description && { description }), ...(schemaId && { schemaId }) };
};
