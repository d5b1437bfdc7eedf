import type { TargetConfigs } from '../../../config/target.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Field, ReferenceType, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { canContainType } from '../../../modelling/fieldTypes/nesting.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { getNonStructureDefinitionsWithPath } from '../../../modelling/references/definitions.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import type { NameKind } from '../../../modelling/labels/objectName.ts';

/** A definition that a field can refer to. */
export interface DefinitionItem {
  readonly name: string;
  readonly type: string;
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
}

interface DefinitionsInMenu {
  /** The selected item: its entity may have definitions of its own. */
  readonly path: IdPath;
  /** What the reference would stand in. */
  readonly holder: TreeItem;
  readonly run: (definition: Pick<DefinitionItem, 'refIdPath' | 'refType'>) => Thunk<unknown>;
}

/** The definitions that fit into an item: those of its entity, and those of the model. */
export const getDefinitionsMenu = (
  state: WindowState,
  { path, holder, run }: DefinitionsInMenu,
): readonly ShownItem[] => {
  const { mainModel: model, options } = state;
  const target = getTarget(state);
  const { displayName } = options.namingConvention;
  const entity = indexById(model.collections).get(path[0] ?? '');
  const sources = [
    { text: 'CONTEXT_MENU___ADD_INTERNAL_REFERENCE', refType: 'internal', owner: entity },
    { text: 'CONTEXT_MENU___ADD_MODEL_REFERENCE', refType: 'model', owner: model },
  ] as const;

  return sources.flatMap(({ text, refType, owner }) => {
    if (!owner?.definitions) return [];
    const { id, properties: definitions } = owner.definitions;
    const basePath = [owner.id, id] as const;
    const items = getReferenceItemChildren({ target, model, displayName, holder, basePath, refType, definitions });
    // A definition can't be made of itself.
    const offered = items.filter(({ refIdPath }) => !refIdPath.every((id, index) => id === path[index]));
    const item = { id: refType, text: getText(target, text), isEnabled: true, groups: groupByType(offered, run) };
    return offered.length > 0 ? [item] : [];
  });
};

const groupByType = (items: readonly DefinitionItem[], run: DefinitionsInMenu['run']): ShownMenu =>
  [...Map.groupBy(items, ({ type }) => type).values()].map((group) =>
    group.map(({ name, refIdPath, refType }) => ({
      id: refIdPath.at(-1) ?? '',
      text: name,
      isEnabled: true,
      run: run({ refIdPath, refType }),
    })),
  );

interface DefinitionQuestion {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly displayName: NameKind;
  readonly holder: TreeItem;
  /** The owner of the definitions, and their block. */
  readonly basePath: readonly [ownerId: Id, blockId: Id];
  readonly refType: ReferenceType;
  readonly definitions: readonly Field[] | undefined;
}

export const getReferenceItemChildren = ({
  displayName,
  basePath,
  refType,
  definitions,
  ...place
}: DefinitionQuestion): readonly DefinitionItem[] =>
  getNonStructureDefinitionsWithPath(definitions)
    .filter(({ item }) => fits(place, item))
    .map(({ item, path }) => ({
      name: (displayName === 'technical' && item.code) || (item.name ?? ''),
      type: typeOf(item),
      refIdPath: [...basePath, ...path],
      refType,
    }));

const fits = (
  { target, model, holder }: Pick<DefinitionQuestion, 'target' | 'model' | 'holder'>,
  definition: Field,
): boolean => {
  const { subtype, physicalType } = holder;
  const shown = isReference(definition) ? getDefinitionByReference(definition, model) : definition;
  return canContainType(target, {
    parentType: typeOf(holder),
    nestedType: typeOf(shown),
    isNestedFieldReference: true,
    ...(typeof subtype === 'string' && { subtype }),
    ...(typeof physicalType === 'string' && { targetTypeOnJson: physicalType }),
  });
};
