import { checkFeature } from '../../../config/features/features.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, ReferenceType } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { canContainType } from '../../../modelling/fieldTypes/nesting.ts';
import type { UserDefinedType } from '../../../modelling/fieldTypes/userDefinedTypes.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { getNonStructureDefinitionsWithPath } from '../../../modelling/references/definitions.ts';
import type { NameKind } from '../rows/objectName.ts';
import type { ChildItem } from './childItems.ts';

interface Shown {
  readonly target: TargetConfigs;
  readonly mainModel: Model;
  readonly namingConvention: { readonly displayName: NameKind };
}

/** The type of the field that would hold the reference. */
interface HolderType {
  readonly type?: string | undefined;
  readonly subtype?: string | undefined;
  readonly physicalType?: string | undefined;
}

interface ReferenceItems extends Shown, HolderType {
  readonly arr: readonly Field[] | undefined;
  readonly refType: ReferenceType;
  /** The entity whose internal definitions these are. */
  readonly collectionId?: Id;
  readonly definitionId: Id;
}

/** The definitions that a field can refer to, as entries of a menu. */
export const getReferenceItemChildren = ({
  target,
  mainModel,
  namingConvention,
  arr,
  refType,
  collectionId,
  definitionId,
  ...holder
}: ReferenceItems): { readonly properties: readonly ChildItem[] } => {
  const basePath = [collectionId ?? mainModel.id, definitionId];
  const fitting = getNonStructureDefinitionsWithPath(arr).filter(({ item }) =>
    fits({ target, mainModel }, holder, item),
  );

  return {
    properties: fitting.map(({ item, path, refNames }) => ({
      ...omit(item, ['name', 'code']),
      name: (namingConvention.displayName === 'technical' && item.code) || (item.name ?? ''),
      refIdPath: [...basePath, ...path],
      refNames,
      refType,
      click: '',
    })),
  };
};

const fits = (
  { target, mainModel }: Pick<Shown, 'target' | 'mainModel'>,
  { type, subtype, physicalType }: HolderType,
  definition: Field,
): boolean => {
  if (!type) return true;

  const shown = isReference(definition) ? getDefinitionByReference(definition, mainModel) : definition;
  return canContainType(target, {
    parentType: type,
    nestedType: typeOf(shown),
    isNestedFieldReference: true,
    ...(subtype && { subtype }),
    ...(physicalType && { targetTypeOnJson: physicalType }),
  });
};

/** Puts the entry on top that opens all definitions in a window of their own. */
export const addItemToChildrenReference = (
  target: TargetConfigs,
  { properties = [], type }: { readonly properties?: readonly ChildItem[]; readonly type?: string | undefined },
): readonly ChildItem[] => {
  if (!type || (properties.length === 0 && !checkFeature(target, 'enableEntitiesForModelDefinitions')))
    return properties;

  const opening: ChildItem = {
    id: `${type}References`,
    click: `${type}References`,
    type: 'reference',
    name: getText(target, 'CONTEXT_MENU___REPLACE_DEFINITION'),
    icon_src: 'addChild',
    label: '',
    definitions: { properties },
  };
  return [opening, ...properties];
};

/** The model definitions that a new field can be made of, those of one type together. */
export const getListAvailableTypesFromDefinitions = ({
  parentId,
  definitions,
  ...rest
}: Shown &
  HolderType & {
    /** The verb: "add", "insert" or "append". */
    readonly parentId: string;
    readonly definitions: Model['definitions'];
  }): readonly ChildItem[] => {
  const { properties } = getReferenceItemChildren({
    ...rest,
    arr: definitions?.properties,
    refType: 'model',
    definitionId: definitions?.id ?? '',
  });
  const click = parentId === 'append' || parentId === 'insert' ? `${parentId}Reference` : 'addReference';

  return [...Map.groupBy(properties, ({ childType }) => childType).values()].flatMap((group) =>
    group.map((item, index) => ({ ...item, click, ...(index === group.length - 1 && { lastInGroup: true }) })),
  );
};

/** What makes a field the reference that was chosen among its types. */
export const handleAddingReference = ({
  refIdPath,
  refType,
  refNames,
}: Pick<UserDefinedType, 'refIdPath' | 'refType' | 'refNames'>): {
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
  readonly refNamePath: readonly string[];
} => ({ refIdPath, refType, refNamePath: refNames });
