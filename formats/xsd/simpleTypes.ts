/*
 * Converts the simple types of a schema to field drafts with a kind and its limits.
 * draftSimpleType, derive and draftNamedValue call each other along the chain of base, item and
 * member types, until a built-in type or a plain text ends it. On the way back, a restriction adds
 * its facets to the draft of its base, a list wraps its item in an array, and a union merges its
 * members. The map in Typing is shared by all these calls, so a type is worked out once.
 */
import { toExactNumber } from '../../common/bson/longNumbers.ts';
import { escapeExpression } from '../../common/escape.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { isNumberKind } from '../drafts/valueKinds.ts';
import { builtInTypes } from './builtInTypes.ts';
import { toExpression } from './patterns.ts';
import type { SchemaSet } from './schemaSet.ts';
import { childOf, childrenOf, splitName, type XmlNode } from './xmlTree.ts';

export interface Typing {
  readonly target: TargetConfigs;
  readonly schemas: SchemaSet;
  /** The types that were resolved. One that is being resolved is a text here, so none contains itself. */
  readonly simpleTypes: Map<XmlNode, FieldDraft>;
}

/** A simple type with the facets of all types that it derives from. */
export const draftSimpleType = (typing: Typing, node: XmlNode): FieldDraft => {
  const known = typing.simpleTypes.get(node);
  if (known) return known;

  // Must come before derive, which may get back to this node when a type refers to itself. It then
  // finds this text instead of recursing without end.
  typing.simpleTypes.set(node, { kind: 'string' });
  // A complex type with simple content has its derivation one level deeper.
  const draft = derive(typing, childOf(childOf(node, 'simpleContent') ?? node, ...derivations));
  typing.simpleTypes.set(node, draft);
  return draft;
};

/** The value for the name of a type. An unknown one becomes a text, and is reported. */
export const draftNamedValue = (typing: Typing, name: string, at: XmlNode): FieldDraft => {
  // The lookup gives nothing for the types of XML Schema, so "xs:int" goes on to the built-in
  // types by its local name.
  const declared = typing.schemas.find('type', name, at);
  const draft = declared ? draftSimpleType(typing, declared) : builtInTypes.get(splitName(name).local);
  if (!draft) warnOfUnknownName(typing, name, at);

  return draft ?? { kind: 'string' };
};

export const warnOfUnknownName = ({ target, schemas }: Typing, name: string, at: XmlNode): void =>
  schemas.warn(at, { message: getTargetText(target, 'READING_XSD___UNKNOWN_NAME', { name }), skipped: 'type' });

/** Converts a default or a value of an enumeration, which are texts in XML. */
export const toValue = ({ kind }: FieldDraft, text: string): unknown => {
  if (kind === 'boolean') return text === 'true' || text === '1';

  // A text that is no finite number, such as "INF", stays as it is.
  return isNumberKind(kind) && Number.isFinite(Number(text)) ? toExactNumber(text.trim()) : text;
};

const derivations = ['restriction', 'extension', 'list', 'union'];

const derive = (typing: Typing, node: XmlNode | undefined): FieldDraft => {
  if (!node) return { kind: 'string' };

  const { base, itemType, memberTypes } = node.attributes;
  // A union lists its members in one attribute, separated by spaces. Without any of the
  // attributes, the list is empty.
  const names = (base ?? itemType ?? memberTypes ?? '').split(/\s+/).filter(Boolean);
  const types = [
    ...childrenOf(node, 'simpleType').map((type) => draftSimpleType(typing, type)),
    ...names.map((name) => draftNamedValue(typing, name, node)),
  ];
  const [first = { kind: 'string' }] = types;
  if (node.name === 'list') return { kind: 'array', children: [first] };

  return node.name === 'union' ? unite(types) : withValues(first, readFacets(typing, node, first));
};

const unite = (types: readonly FieldDraft[]): FieldDraft => {
  // A union inside a union is dissolved, so that its members are grouped by kind with the others.
  const members = types.flatMap((type) => (type.kind === 'multiple' ? (type.children ?? []) : [type]));
  const children = [...Map.groupBy(members, ({ kind }) => kind)].map(([kind, same]): FieldDraft => {
    // Members of one kind are merged. The lists [S, M] and [M, L] become [S, M, L], but if one
    // member has no list, it allows other values too, so the list is dropped along with the other
    // limits.
    const lists = same.map(({ values }) => values?.['enum']);
    if (same.length === 1) return { kind, ...same[0] };
    return lists.every(Array.isArray) ? { kind, values: { enum: [...new Set(lists.flat())] } } : { kind };
  });

  if (children.length < 2) return children[0] ?? { kind: 'string' };
  // If each kind has a list, the lists together cover the whole union and can stay.
  const isListed = children.every(({ values }) => values?.['enum']);
  return { kind: 'multiple', children: isListed ? children : children.map(withoutList) };
};

/** An enumeration of one type would apply to the others, too. A pattern only affects texts. */
const withoutList = ({ values: { enum: list, ...values } = {}, ...draft }: FieldDraft): FieldDraft => {
  const isText = Array.isArray(list) && draft.kind === 'string';
  // The list [auto, none] of a text becomes ^(auto|none)$, which replaces a pattern that the draft
  // had. Lists of other kinds are dropped.
  const pattern = isText && `^(${list.map((each) => escapeExpression(String(each))).join('|')})$`;

  return { ...draft, values: { ...values, ...(pattern && { pattern }) } };
};

const readFacets = ({ schemas }: Typing, restriction: XmlNode, base: FieldDraft): Values => {
  const all = (facet: string): readonly string[] =>
    childrenOf(restriction, facet).map(({ attributes }) => attributes['value'] ?? '');
  const numberOf = (...facets: readonly string[]): number | undefined =>
    facets.flatMap(all).map(Number).find(Number.isFinite);
  // Limits of dates are no numbers and are skipped. Blank texts need their own check, because
  // Number turns them into 0. The text itself is converted, so that long numbers aren't rounded
  // first.
  const limitOf = (...facets: readonly string[]): number | string | undefined =>
    facets
      .flatMap(all)
      .filter((text) => text.trim() && Number.isFinite(Number(text)))
      .map((text) => toExactNumber(text.trim()))[0];
  // The limit and its kind are kept apart: minExclusive 0 gives the minimum 0 with
  // exclusiveMinimum true.
  const minimum = limitOf('minInclusive', 'minExclusive');
  const maximum = limitOf('maxInclusive', 'maxExclusive');
  const patterns = all('pattern');
  const pattern = toExpression(patterns);
  if (patterns.length > 0 && pattern === undefined) {
    const message = `The pattern ${patterns.join('|')} can't be written as a regular expression, and is left out.`;
    schemas.warn(restriction, { message, skipped: 'pattern' });
  }
  // For a list, the length facets count items. A length of 5 sets both the minimum and the maximum
  // to 5.
  const counted = base.kind === 'array' ? 'Items' : 'Length';

  const values = {
    minimum,
    maximum,
    exclusiveMinimum: minimum === undefined ? undefined : all('minExclusive').length > 0,
    exclusiveMaximum: maximum === undefined ? undefined : all('maxExclusive').length > 0,
    [`min${counted}`]: numberOf('length', 'minLength'),
    [`max${counted}`]: numberOf('length', 'maxLength'),
    precision: numberOf('totalDigits'),
    scale: numberOf('fractionDigits'),
    pattern: patterns.length > 0 ? pattern : undefined,
    enum: all('enumeration').length > 0 ? all('enumeration').map((text) => toValue(base, text)) : undefined,
  };
  // Leaves just the facets that this step states, so that no undefined value can hide one of the
  // base.
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined));
};
