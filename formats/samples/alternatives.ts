import type { TreeItem } from '../../model/field.ts';
import { isBlank } from '../../model/objects.ts';
import { isChoice } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findDefinition } from '../jsonSchema/findDefinition.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { toCount } from '../jsonSchema/validValues.ts';
import { getOnlyValues } from './mergeFields.ts';
import type { EffectiveField, Sampling } from './sampling.ts';

interface Choice {
  /** The field that has the choice. */
  readonly owner: TreeItem;
  readonly alternatives: readonly EffectiveField[];
  /** Whether a document must not match a second alternative. */
  readonly isExclusive: boolean;
}

/** An alternative that the document can match and that has content. In several documents, they take turns. */
export const pickAlternative = (choice: Choice, around: Sampling): EffectiveField | undefined => {
  const { owner, alternatives, isExclusive } = choice;
  const fitting = alternatives.filter(({ field, isCut }) => !isCut && canBeOfBoth(field, owner, around));
  const ending = orAll(
    fitting.filter((each) => !isEndless(each, around)),
    fitting,
  );
  const distinct = isExclusive ? orAll(withoutSwallowed(ending, around), ending) : ending;

  const typed = orAll(
    distinct.filter(({ field }) => field.type !== 'any'),
    distinct,
  );
  const telling = orAll(
    distinct.filter(({ field }) => field.properties?.length),
    typed,
  );
  return telling[around.place % telling.length] ?? alternatives[0];
};

const orAll = <Item>(some: readonly Item[], all: readonly Item[]): readonly Item[] => (some.length > 0 ? some : all);

/** Whether the field can't exist without the definition that contains it, as a sum can't without its terms. */
const isEndless = ({ field, entered }: EffectiveField, around: Sampling): boolean => {
  const leadsBack = (item: TreeItem): boolean => {
    const definition = isReference(item) ? findDefinition(item, around) : undefined;
    if (definition) return entered.some(({ id }) => id === definition.id);

    const needed = item.properties?.filter((child) => (child.arrayItem ? toCount(item.minItems) : child.required));
    return needed?.some((child) => !isChoice(child) && leadsBack(child)) ?? false;
  };

  return leadsBack(field);
};

/**
 * Removes alternatives whose documents would also match one without any requirement, and so two alternatives at once.
 */
const withoutSwallowed = (alternatives: readonly EffectiveField[], { target }: Sampling): readonly EffectiveField[] => {
  const isObject = (field: TreeItem) => getStandardType(target, field).type === 'object';
  const takesAll = alternatives.find(
    ({ field, avoided }) =>
      isObject(field) &&
      field.additionalProperties !== false &&
      isBlank(field.minProperties) &&
      avoided.length === 0 &&
      !field.properties?.some(({ required }) => required),
  );
  if (!takesAll) return alternatives;

  const known = new Set(takesAll.field.properties?.map(getNameInDatabase));
  const canDiffer = (field: TreeItem) =>
    !isObject(field) || field.properties?.some((child) => known.has(getNameInDatabase(child)));
  return alternatives.filter((each) => each === takesAll || canDiffer(each.field));
};

const canBeOfBoth = (one: TreeItem, other: TreeItem, { target }: Sampling): boolean => {
  const kinds = [one, other].map((item) => getStandardType(target, item).type?.replace('integer', 'number'));

  return kinds.includes(undefined) || kinds[0] === kinds[1];
};

/** Changes the field so that its documents don't match the other one, by removing one value or one optional child. */
export const avoid = (field: TreeItem, other: TreeItem): TreeItem => {
  const refused = getOnlyValues(other);
  const left = refused.length > 0 ? getOnlyValues(field).filter((value) => !refused.includes(value)) : [];
  if (left.length > 0) return { ...field, enum: left };

  const children = field.properties ?? [];
  const needed = (other.properties ?? []).filter(({ required }) => required).map(getNameInDatabase);
  const present = children.filter((child) => needed.includes(getNameInDatabase(child)));
  const spare = present.length === needed.length ? present.findLast(({ required }) => !required) : undefined;

  return spare ? { ...field, properties: children.filter((child) => child !== spare) } : field;
};
