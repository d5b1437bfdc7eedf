/*
 * Lists, for each kind of asset, the attributes through which the dictionary shows a target's
 * properties. Property descriptors are gathered from the container, entity and field tabs of the
 * target's configuration, and withCustom appends the custom ones among them to the fixed entries
 * of ownAttributes. The kinds of asset without such tabs keep their fixed entries. withCustom and
 * kinds are constants set up after getAttributes, so it can be called only once the module has
 * loaded.
 */
import { memoize } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { listOptionValues } from '../../config/descriptors/search.ts';
import { getContainerLevel, getEntityLevel, getFieldLevel } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Attributes } from './assets.ts';
import { type AttributeEntry, type AttributeKind, ownAttributes, ownPrefix } from './operatingModel.ts';

/** The attributes of a target's assets: the usual ones, and each property that a person has added to the target. */
export const getAttributes = memoize((target: TargetConfigs): Attributes => {
  const [containers, entities] = [getContainerLevel(target), getEntityLevel(target)].map((tabs) =>
    tabs.flatMap(({ structure }) => structure),
  );
  const { structure, tabs = [] } = getFieldLevel(target);
  const fields = [...Object.values(structure).flat(), ...tabs.flatMap((tab) => Object.values(tab.structure).flat())];
  return {
    ...ownAttributes,
    bucketLevel: withCustom(ownAttributes.bucketLevel, containers),
    collectionLevel: withCustom(ownAttributes.collectionLevel, entities),
    fieldLevel: withCustom(ownAttributes.fieldLevel, fields),
  };
});

const withCustom = (
  known: readonly AttributeEntry[],
  descriptors: readonly PropertyDescriptor[] = [],
): readonly AttributeEntry[] => {
  // The map starts with the known entries, so the check below refuses a keyword that is already
  // taken, be it by a fixed entry or by an earlier descriptor. The first one wins, and new entries
  // come last.
  const entries = new Map(known.map((entry) => [entry.propertyKeyword, entry]));
  for (const descriptor of descriptors) {
    const { isCustom, fieldKeyword, fieldName = fieldKeyword, fieldType } = descriptor;
    const kind = kinds[fieldType];
    if (!isCustom || !fieldKeyword || !kind || entries.has(fieldKeyword)) continue;

    // A text steward of the type "select" becomes a SINGLE_VALUE_LIST with its options as
    // allowedValues; for other kinds the key is absent, not undefined.
    const hasValues = kind === 'SINGLE_VALUE_LIST' || kind === 'MULTI_VALUE_LIST';
    entries.set(fieldKeyword, {
      name: `${ownPrefix}${fieldName}`,
      kind,
      propertyKeyword: fieldKeyword,
      ...(hasValues && { allowedValues: listOptionValues(descriptor) }),
    });
  }
  return [...entries.values()];
};

/** Other properties are stored together in one attribute. */
const kinds: Readonly<Record<string, AttributeKind | undefined>> = {
  coupled: 'STRING',
  details: 'STRING',
  text: 'STRING',
  checkbox: 'BOOLEAN',
  numeric: 'NUMERIC',
  select: 'SINGLE_VALUE_LIST',
  multipleCheckboxSelect: 'MULTI_VALUE_LIST',
  block: 'SCRIPT',
  group: 'SCRIPT',
};
