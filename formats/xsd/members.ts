import { checkFeature } from '../../config/features/features.ts';
import type { ChoiceKind } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { type FieldDraft, noneOfOthers, type Values, withValues } from '../drafts/draft.ts';
import { getDescription, type SchemaSet } from './schemaSet.ts';
import { draftNamedValue, draftSimpleType, toValue, type Typing, warnOfUnknownName } from './simpleTypes.ts';
import { childOf, childrenOf, getForeignAttribute, splitName, type XmlNode } from './xmlTree.ts';

export interface Drafting extends Typing {
  /**
   * Creates a reference to the definition of a declaration. Nothing is resolved for it here, so recursion is harmless.
   */
  readonly refer: (declaration: XmlNode) => FieldDraft;
  /** The elements that become entities. */
  readonly entities: ReadonlyMap<XmlNode, Id>;
  readonly isNormalizing: boolean;
  /** The element or attribute that each field was created from, by the id of the field. */
  readonly origins: Map<Id, Origin>;
  /**
   * Set while base types and groups are replaced by their members: those that were replaced, since each is used once.
   */
  readonly inlined?: Set<XmlNode>;
  readonly isInherited?: boolean;
  /** Whether the sequences, choices and groups around make each of their members optional. */
  readonly isOptional?: boolean;
  readonly isRepeated?: boolean;
}

interface Origin {
  readonly declaration: XmlNode;
  readonly isRepeated: boolean;
  readonly isInherited: boolean;
}

/** The content of a global declaration, without a name. */
export const draftDeclaration = (drafting: Drafting, node: XmlNode): FieldDraft => {
  const draft = ['element', 'attribute'].includes(node.name)
    ? draftContent(drafting, node)
    : node.name === 'simpleType'
      ? draftSimpleType(drafting, node)
      : draftComplexType(drafting, node);

  return withValues(draft, describe(node));
};

export const draftComplexType = (drafting: Drafting, type: XmlNode): FieldDraft => {
  const children = draftMembers(drafting, type);
  // By now it has the members of the base types and groups that were replaced, and so their wildcards as well.
  const additionalProperties = [type, ...(drafting.inlined ?? [])].some((each) =>
    hasWildcard(getDerivation(each) ?? each),
  );

  return { kind: 'document', children, values: { ...describe(type), additionalProperties } };
};

const getDerivation = (type: XmlNode | undefined): XmlNode | undefined =>
  childOf(childOf(type, 'simpleContent', 'complexContent'), 'extension', 'restriction');

const hasWildcard = (node: XmlNode): boolean =>
  node.children.some((child) => /^any(Attribute)?$/.test(child.name) || (isParticle(child) && hasWildcard(child)));

/** The complex type of an element, its own or a named one. */
export const findComplexType = (schemas: SchemaSet, start: XmlNode): XmlNode | undefined => {
  const element = findTypedElement(schemas, start);
  const { type } = element.attributes;
  const own = type ? schemas.find('type', type, element) : childOf(element, 'complexType');

  return own?.name === 'complexType' ? own : undefined;
};

/** An element without a type has that of the head of its group. */
const findTypedElement = ({ find }: SchemaSet, start: XmlNode): XmlNode => {
  const passed = new Set([start]);
  // The loop also visits the heads that are added here.
  for (const element of passed) {
    const { type, substitutionGroup = '' } = element.attributes;
    if (type || childOf(element, 'complexType', 'simpleType')) return element;
    passed.add(find('element', substitutionGroup, element) ?? element);
  }
  return start;
};

const draftMembers = (drafting: Drafting, type: XmlNode): readonly FieldDraft[] => {
  const derivation = getDerivation(type);
  const holder = derivation ?? type;
  const attributes = childrenOf(holder, 'attribute')
    .filter((node) => node.attributes['use'] !== 'prohibited')
    .map((node) => draftMember({ ...drafting, isOptional: false, isRepeated: false }, node));
  const content = holder.children.filter(isParticle).flatMap((node) => draftParticle(drafting, node));
  const groups = childrenOf(holder, 'attributeGroup').flatMap((node) => draftParticle(drafting, node));
  // Many schemas declare a text with attributes as mixed content without elements.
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
  // A restriction repeats the remaining elements, but not the attributes.
  const attributes = childrenOf(getDerivation(base) ?? base, 'attribute').map((node) => draftMember(drafting, node));
  return [...(text ? [withValues(text, { required: true })] : []), ...attributes];
};

/** Includes a base type or a group: its members, or a reference with its name. */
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
    return listMembers(node).flatMap((member) => draftParticle(drafting, member));
  }

  const { ref = '' } = node.attributes;
  const group = drafting.schemas.find(node.name === 'group' ? 'group' : 'attributeGroup', ref, node);
  if (!group) warnOfUnknownName(drafting, ref, node);
  return group ? include(drafting, group) : [];
};

const draftChoice = (drafting: Drafting, node: XmlNode): readonly FieldDraft[] => {
  // Groups stay references here: they could multiply endlessly if they were replaced for each alternative.
  const fields = draftAlternatives({ ...drafting, inlined: undefined }, node);
  if (fields.length === 0) return [];

  // As columns, the fields are independent of each other, and only their own occurrence counts.
  if (drafting.isNormalizing || checkFeature(drafting.target, 'disableChoices')) return [toChoice('anyOf', fields)];

  const mayBeEmpty = drafting.isOptional || canBeEmpty(node);
  const mayMix = drafting.isRepeated || canHaveSeveral(node);
  const withRequired = (required: boolean) => fields.map((field) => withValues(field, { required }));
  // Nothing is left to choose. If one alternative is enough, the fields of the others could have any content.
  if (mayBeEmpty && (mayMix || fields.length === 1)) return [toChoice('allOf', withRequired(false))];

  const choice = toChoice(mayMix ? 'anyOf' : 'oneOf', withRequired(true));
  return [mayBeEmpty ? { ...choice, children: [...(choice.children ?? []), noneOfOthers] } : choice];
};

const toChoice = (choice: ChoiceKind, fields: readonly FieldDraft[]): FieldDraft => ({
  kind: 'choice',
  choice,
  children: fields.map((field) => ({ kind: 'document', children: [field] })),
});

/** The members of a sequence or a choice inside are separate alternatives. */
const draftAlternatives = (drafting: Drafting, node: XmlNode): readonly FieldDraft[] =>
  listMembers(node).flatMap((member) =>
    isNested(member) ? draftAlternatives(withOccurrence(drafting, member), member) : draftParticle(drafting, member),
  );

/** The members by kind: those of its own kind first, groups last. */
const listMembers = (node: XmlNode): readonly XmlNode[] => {
  const [own, other] = node.name === 'choice' ? ['choice', 'sequence'] : ['sequence', 'choice'];

  return [own, 'element', other, 'group'].flatMap((name) => childrenOf(node, name));
};

const isNested = ({ name, attributes }: XmlNode): boolean =>
  (name === 'choice' || name === 'sequence') && attributes['maxOccurs'] !== '0';

/** Whether a document may have none of the fields. Content for a wildcard doesn't count. */
const canBeEmpty = (node: XmlNode): boolean => {
  if (node.attributes['minOccurs'] === '0' || node.name === 'any') return true;

  const members = [...childrenOf(node, 'any'), ...listMembers(node)];
  return isNested(node) && (node.name === 'choice' ? members.some(canBeEmpty) : members.every(canBeEmpty));
};

const canHaveSeveral = (node: XmlNode): boolean => {
  if (!isNested(node)) return false;

  const members = listMembers(node);
  return repeats(node) || (node.name === 'sequence' && members.length > 1) || members.some(canHaveSeveral);
};

const repeats = ({ attributes: { maxOccurs } }: XmlNode): boolean => maxOccurs === 'unbounded' || Number(maxOccurs) > 1;

const withOccurrence = (drafting: Drafting, node: XmlNode): Drafting => ({
  ...drafting,
  isOptional: drafting.isOptional || node.attributes['minOccurs'] === '0',
  isRepeated: drafting.isRepeated || repeats(node),
});

/** The field for an element or an attribute in the place where it is used. */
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
  // An element without a value exists in a document, but not in a column or a field.
  const isNillable = !isRepeated && ['true', '1'].includes(declaration.attributes['nillable'] ?? '');
  const own = { ...describe(node), required: isElement ? !isOptional && !isNillable : use === 'required' };
  if (!isRepeated) return withValues({ ...content, id, name }, own);

  const limits = outer.isRepeated
    ? {}
    : { minItems: Number(minOccurs ?? 1) || undefined, maxItems: Number(maxOccurs) || undefined };
  return { id, name, kind: 'array', values: { ...own, ...limits }, children: [content] };
};

const draftContent = (outer: Drafting, node: XmlNode): FieldDraft => {
  const drafting = { ...outer, inlined: undefined, isOptional: false, isRepeated: false };
  const declared = findTypedElement(outer.schemas, node);
  const { type } = declared.attributes;
  const { default: preset = node.attributes['fixed'] } = node.attributes;
  const complex = findComplexType(outer.schemas, node);
  if (complex) return complex.attributes['name'] ? outer.refer(complex) : draftComplexType(drafting, complex);

  const named = type && outer.schemas.find('type', type, declared);
  const own = childOf(declared, 'simpleType');
  // A reference has no default of its own.
  if (named && preset === undefined) return outer.refer(named);

  const isAny = node.name === 'element' && !node.attributes['ref'];
  const untyped: FieldDraft = isAny ? { kind: 'any', values: { additionalProperties: true } } : { kind: 'string' };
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
  const description = getDescription(node);
  const schemaId = node.attributes['id'];

  return { ...(description && { description }), ...(schemaId && { schemaId }) };
};
