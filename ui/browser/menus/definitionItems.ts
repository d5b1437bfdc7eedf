/*
 * Builds the submenus from which an item gets a reference to a definition, together with the
 * dialog for picking from a longer list. The menu builder takes the window's state, gathers
 * definitions from the blocks of the entity and of the model, and drops those that can't stand at
 * the chosen place. The caller's `run` turns a definition into an operation, so that the same menu
 * serves for adding and for replacing. Direct entries and the dialog draw on the same filtered
 * list, so both offer the same definitions.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Field, ReferenceType, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getStoredPath } from '../../../modelling/edits/changeItemAt.ts';
import { findPlace, type Placing } from '../../../modelling/edits/fieldTree.ts';
import { beginsWith } from '../../../modelling/itemPaths.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { canHoldDefinition, standsFor } from '../../../modelling/references/definitionFit.ts';
import { pickDefinitions } from '../../editing/fields/pickDefinitions.ts';
import { referToFile } from '../../external/referToFiles.ts';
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
  /**
   * The owner's id, then the block's id, then the way inside the block. The last id is that of the
   * definition itself.
   */
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
}

interface DefinitionsInMenu {
  /** The selected item: its entity may have definitions of its own. */
  readonly path: IdPath;
  /** What the reference would stand in. */
  readonly holder: TreeItem;
  /**
   * A placing says where a new reference goes in relation to the selected item; 'replace' puts it
   * in the item's stead.
   */
  readonly use: Placing | 'replace';
  /**
   * Called while the menu is built, once for every entry offered, so it may only make the
   * operation and must not change anything itself.
   */
  readonly run: (definition: Pick<DefinitionItem, 'refIdPath' | 'refType'>) => Thunk<unknown>;
}

/** The definitions that fit into an item: those of its entity, of the model, and of other files. */
export const getDefinitionsMenu = (state: WindowState, menu: DefinitionsInMenu): readonly ShownItem[] => {
  const { path, holder, use, run } = menu;
  const { mainModel: model, options } = state;
  const target = getTarget(state);
  const { displayName } = options.namingConvention;
  // A replacement has no placing of its own. It is looked up as 'append', since the reference will
  // stand where the selected item does, among the same siblings.
  const { parentPath } = findPlace(model, path, use === 'replace' ? 'append' : use);
  // Below a reference, what is added goes into the model's definition, which can't refer to those of one entity.
  const entity = indexById(model.collections).get(getStoredPath(model, [...parentPath, ''])[0] ?? '');
  // Matters only for 'replace', where a definition that stands for the selected item itself must
  // not be offered to it.
  const ownId = getReferenceRootPath(model, path).at(-1);
  // The order here is the order of the submenus. `as const` keeps each `refType` a literal instead
  // of widening it to string.
  const sources = [
    { text: 'CONTEXT_MENU___ADD_INTERNAL_REFERENCE', refType: 'internal', owner: entity, block: entity?.definitions },
    { text: 'CONTEXT_MENU___ADD_MODEL_REFERENCE', refType: 'model', owner: model, block: model.definitions },
    {
      text: 'CONTEXT_MENU___ADD_EXTERNAL_REFERENCE',
      refType: 'external',
      owner: model,
      block: model.externalDefinitions,
    },
  ] as const;

  const known = sources.flatMap(({ text, refType, owner, block }) => {
    // Without an entity at this place, or without a block of this kind, the source adds no
    // submenu: `flatMap` drops the empty list.
    if (!owner || !block) return [];
    const { id, properties: definitions } = block;
    const basePath = [owner.id, id] as const;
    const items = getReferenceItemChildren({ target, model, displayName, holder, basePath, refType, definitions });
    // A definition can't be made of itself.
    const offered = items.filter(
      ({ refIdPath }) =>
        !beginsWith(path, refIdPath) &&
        !(use === 'replace' && standsFor(model, getItemByPath(model, refIdPath) ?? { id: '' }, ownId)),
    );
    // The id depends on the use: 'add' gives "addReferences", 'replace' gives "replaceReferences".
    const open = {
      id: `${use}References`,
      text: getTargetText(target, 'CONTEXT_MENU___REPLACE_DEFINITION'),
      isEnabled: true,
    };
    // The entry for the dialog forms the first group; the definitions follow, grouped by type.
    const groups = [[{ ...open, run: openDefinitions(offered, menu) }], ...groupByType(offered, run)];
    // Tested on what is left after filtering. Otherwise a submenu could open with nothing but a
    // dialog that has nothing to pick.
    return offered.length > 0 ? [{ id: refType, text: getTargetText(target, text), isEnabled: true, groups }] : [];
  });
  // The feature takes away just the entry that refers to another file. External definitions that
  // the model has already are still offered above.
  if (checkFeature(target, 'disableDefinitions.external')) return known;

  const text = getTargetText(target, 'CONTEXT_MENU___ADD_EXTERNAL_REFERENCE_WITH_MODAL');
  return [...known, { id: 'externalReference', text, isEnabled: true, run: referToFile({ as: use, path }) }];
};

/** For more definitions than a menu can show. Those that are added together are one step. */
const openDefinitions = (items: readonly DefinitionItem[], { use, run }: DefinitionsInMenu): Thunk<Promise<void>> =>
  async function openDefinitionsAction(dispatch, getState) {
    // Replacing puts one reference in the place of one item, so there a single choice is allowed.
    const isMultiple = use !== 'replace';
    const key = isMultiple
      ? 'MODAL_WINDOW___ADD_REFERENCE_TO_DEFINITION'
      : 'MODAL_WINDOW___REPLACE_REFERENCE_TO_DEFINITION';
    const title = getTargetText(getTarget(getState()), key);
    // The set compares paths by identity, not by their ids. The dialog therefore has to hand back
    // the very arrays it was given; equal copies would not be found below.
    const picked = new Set(
      await dispatch(pickDefinitions({ title, paths: items.map(({ refIdPath }) => refIdPath), isMultiple })),
    );
    // Goes through the offered items and not the picked ones, so the references are added in the
    // menu's order, whatever the order of picking.
    dispatch(function addReferenceAction(inStep) {
      for (const { refIdPath, refType } of items) if (picked.has(refIdPath)) inStep(run({ refIdPath, refType }));
    });
  };

/**
 * Groups come in the order in which their types first occur. Definitions of the types string,
 * object, string give two groups: both strings, then the object.
 */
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

/**
 * What is left in `place` is the target, the model and the holder, which decide whether a
 * definition fits. A base path of ['e1', 'd1'] and a definition at ['f1'] give the `refIdPath`
 * ['e1', 'd1', 'f1']. With technical names the code is shown, and the name where the code is
 * empty.
 */
export const getReferenceItemChildren = ({
  displayName,
  basePath,
  refType,
  definitions,
  ...place
}: DefinitionQuestion): readonly DefinitionItem[] =>
  getNonStructureDefinitionsWithPath(definitions)
    .filter(({ item }) => canHoldDefinition(place, item))
    .map(({ item, path }) => ({
      name: (displayName === 'technical' && item.code) || (item.name ?? ''),
      type: typeOf(item),
      refIdPath: [...basePath, ...path],
      refType,
    }));
