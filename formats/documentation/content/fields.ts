/*
 * Creates the table of fields for an item and, where needed, a section for single fields.
 * `describeFields` walks the branches depth first and fills two shared lists, rows and sections,
 * so both follow the order of the tree. Details come from the tab descriptors for the type of a
 * field, which `getFieldTabs` combines with those of a referenced definition. These combinations
 * are remembered, as many fields have the same types.
 */
import { memoize, memoizeFew } from '../../../common/memoize.ts';
import type { LevelConfig } from '../../../config/descriptors/levelConfig.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getPropertiesOfTab } from '../../../config/levels/itemProperties.ts';
import { getFieldLevel, getPropertiesOfType } from '../../../config/levels/levelConfigs.ts';
import { createFieldReader } from '../../../diagrams/scene/modelReader.ts';
import { groupByEntity } from '../../../diagrams/scene/relationshipsByEntity.ts';
import { findRootBranch, findTypingReference, type Branch } from '../../../diagrams/tree/branches.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { getProperty, omit } from '../../../model/objects.ts';
import { getFieldMode, isMultipleStructureField, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { fieldTypeDecorator } from '../../../modelling/labels/typeText.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../../modelling/navigation.ts';
import { findNamedDefinition } from '../../../modelling/polyglot/asOwnItem.ts';
import { inheritProperties } from '../../../modelling/pane/combineProperties.ts';
import { tick, type PropertyRow, type Section, type TableRow, type Value } from '../outline.ts';
import { drawTreeOf } from './pictures.ts';
import { getHolder, getPropertyRows, showValue } from './propertyRows.ts';
import type { Scope } from './scope.ts';
import { describeTabs, getDescription, withoutNumbers } from './tabs.ts';

const columns = ['FIELD', 'TYPE', 'REQ', 'KEY', 'DESCRIPTION', 'COMMENTS'] as const;

/**
 * A table of all fields below an item, including nested ones. Properties without a column are below the field's row. A
 * field only gets its own section for its tree, or if all of its properties are to be included.
 */
export const describeFields = (scope: Scope, path: IdPath): Section | undefined => {
  const { target, model, source, options, say } = scope;
  const root = findRootBranch(model, path);
  // An item that cannot have fields gets no table at all, whereas one that merely has none yet
  // gets a table without rows.
  if (!root?.getChildren) return undefined;

  const reader = createFieldReader({ target, model, display: source.options.namingConvention });
  const entity = getItemByPath(model, path.slice(0, 1)) ?? root.item;
  const relationships = groupByEntity(model.relationships).get(entity.id) ?? [];
  const rows: TableRow[] = [];
  const sections: Section[] = [];
  // On a reference, its own text goes before the description of what it refers to. The caller
  // tries the item first and then the definition.
  const getText = (each?: TreeItem): unknown => each?.refDescription || each?.description;
  const add = (branch: Branch, above: readonly string[]): void => {
    const { item, definition, isInReference } = branch;
    const question = { field: item as Field, path: branch.ownPath, serialNumber: branch.place, entity, relationships };
    const name = reader.getName(question);
    const names = [...above, name];
    // Fields inside a reference get no section merely because all properties are wanted. One with
    // its own tree still gets it.
    const hasSection = scope.hasOwnTree(branch) || (options.properties === 'ALL' && !isInReference);
    // The title is the whole path, with indexes attached to their list: `a`, `[0]` and `b` are
    // joined to `a.[0].b` and become `a[0].b`. The section is added before the children are
    // visited, so parents come first.
    if (hasSection) sections.push(describeField(scope, branch, names.join('.').replaceAll('.[', '[')));
    // `required` is compared with true because on an object it can also be a list of names, which
    // says nothing about the field itself.
    const cells = [
      hasSection ? { text: name, linkTo: item.id } : name,
      getType(scope, branch),
      item.required === true ? tick : '',
      reader.getKeys(question),
      { markdown: showValue(getText(item) || getText(definition)) },
      { markdown: showValue(item.comments || definition?.comments) },
    ];
    // With `ALL`, the properties are either in the field's section or below its row, never in
    // both. With `NOT_EMPTY` they are below the row even if the field has a section for its tree.
    const hasDetails = options.properties === 'NOT_EMPTY' || (options.properties === 'ALL' && !hasSection);
    rows.push({
      cells,
      depth: above.length,
      details: hasDetails ? getAllDetails(scope, branch) : [],
    });
    // Definitions that use each other would fill hundreds of pages, so from the second level on there is only a link.
    if (isInReference && (item.refType === 'model' || item.refType === 'internal')) return;
    for (const child of branch.getChildren?.() ?? []) add(child, names);
  };
  // The root gets no row, so its direct children have depth 0.
  for (const branch of root.getChildren()) add(branch, []);

  const titles = columns.map((column) => say(`DOCUMENTATION___${column}`));
  const table = { kind: 'table', isOfFields: true, columns: titles, rows } as const;
  return { rank: 'part', title: say('DOCUMENTATION___FIELDS'), blocks: [table], sections };
};

/** Deeper fields have their own trees. */
const levelsOfFieldTree = 2;

const describeField = (scope: Scope, branch: Branch, title: string): Section => {
  const { item, ownPath: path } = branch;
  // The section may exist only for the tree. These tabs are then left out, since the properties
  // are below the row or not wanted.
  const tabs = describeTabs(scope, { item, path, tabs: getFieldTabs(scope, item) });
  const blocks = [
    ...getDescription(item),
    ...(scope.hasOwnTree(branch) ? drawTreeOf(scope, { path, title, levels: levelsOfFieldTree }) : []),
    ...(scope.options.properties === 'ALL' ? withoutNumbers(tabs) : []),
  ];
  return { id: item.id, rank: 'part', label: scope.say('DOCUMENTATION___FIELD'), title, blocks };
};

export const getFieldTabs = ({ target, model }: Scope, item: TreeItem): LevelConfig => {
  const definition = isReference(item) ? getDefinitionByReference(item, model, 'shown') : undefined;
  return getTabsByType(target)(typeOf(item))(definition && typeOf(definition));
};

/**
 * The three steps remember their results by target, type and type of the definition. Fields that
 * agree in all three can share one list of tabs, which `getPossibleDetails` in turn uses as its
 * key. The result is shared, so it must not be changed.
 */
const getTabsByType = memoize((target: TargetConfigs) =>
  memoizeFew((type: string) =>
    memoizeFew((typeOfDefinition: string | undefined): LevelConfig => {
      const { tabName, tabs = [] } = getFieldLevel(target);
      const own = getPropertiesOfType(target, type);
      // Properties that a reference gets from its definition.
      const inherited =
        typeOfDefinition && getPropertiesOfType(target, typeOfDefinition).filter((each) => each.enableForReference);
      // Only the first tab takes over properties from the definition. The other tabs are reduced
      // to what suits the field's own type.
      return [
        { tabName, structure: inherited ? inheritProperties(own, inherited) : own },
        ...tabs.map((tab) => ({ ...tab, structure: getPropertiesOfTab(tab, type) })),
      ];
    }),
  ),
);

/** The type in full, since readers may not know the short forms of the diagrams. */
const getType = ({ target, model, nameOf }: Scope, branch: Branch): Value => {
  // A reference with a known definition is written as a link to it instead of a type. One whose
  // definition was not found continues below and is described like a plain field.
  const typing = findTypingReference(model, branch);
  if (typing?.definition) {
    const { item, definition } = typing;
    const shown = findNamedDefinition(model, item, definition) ?? definition;
    return { text: `→\u00a0${nameOf(shown)}`, linkTo: shown.id };
  }
  const { item, definition, path } = branch;
  const typed = (definition ?? item) as Field;
  // A field with several types lists each of them, so a string or number is written as two names
  // with a bar between them. If the list is empty, the field itself is written.
  const types = typed.type === 'multiple' && typed.multipleTypes?.length ? typed.multipleTypes : [typed];
  const write = (field: Field): string => {
    const type = isMultipleStructureField(field) ? field.type : typeOf(field);
    // The mode is more exact than the type, so it goes first; the name of the type is used if
    // there is no mode.
    const name = showValue(getFieldMode(field)) || getTypeName(target, type);
    return fieldTypeDecorator({ target, model }, { field, path }, name);
  };
  return types.map(write).join(' | ');
};

/** These are shown in the row, or only matter for how the model is stored. */
const inColumns: ReadonlySet<unknown> = new Set(
  `displayName mode type childType required primaryKey compositePrimaryKey description refDescription comments
   $ref refType relationshipType choice`.split(/\s+/),
);

/**
 * For these, only false is worth a row, as true is what a reader expects.
 */
const usuallyOn: ReadonlySet<string> = new Set(['isActivated', 'additionalItems', 'additionalProperties']);

/** A definition of another file has no section to link to, so its reference describes it. */
const getAllDetails = (scope: Scope, { item, definition, ownPath, path }: Branch): readonly PropertyRow[] => [
  ...[item, ...((item as Field).multipleTypes ?? [])].flatMap((each) => getDetails(scope, each, ownPath)),
  ...(definition && item.refType === 'external' ? getDetails(scope, omit(definition, ['code']) as TreeItem, path) : []),
];

/**
 * The key is the list of tabs, so the filters run once for fields that share it. What a column
 * already shows is removed here for all of them.
 */
const getPossibleDetails = memoize((tabs: LevelConfig) =>
  tabs
    .filter(({ system, documentation }) => !system && documentation !== false)
    .flatMap(({ structure }) => structure)
    .filter(({ fieldKeyword, typeDecorator }) => !typeDecorator && !inColumns.has(fieldKeyword)),
);

const getDetails = (scope: Scope, item: TreeItem, path: IdPath): readonly PropertyRow[] => {
  const descriptors = getPossibleDetails(getFieldTabs(scope, item)).filter(
    ({ fieldKeyword = '', defaultValue, fieldType }) => {
      // The order of the checks matters. `refPath` is decided before the test for undefined, so an
      // external reference keeps it even if nothing is stored under that keyword. A name or code
      // is shown only if it differs from the name in the table, and a checkbox only if it differs
      // from its default.
      const value = getProperty(item, fieldKeyword);
      if (fieldKeyword === 'refPath') return item.refType === 'external';
      if (value === undefined) return false;
      if (fieldKeyword === 'name' || fieldKeyword === 'code') return String(value).trim() !== scope.nameOf(item);
      if (usuallyOn.has(fieldKeyword)) return value === false;
      return fieldType !== 'checkbox' || value !== defaultValue;
    },
  );
  // An item without matching descriptors needs no holder, so the work is skipped for it.
  const rows =
    descriptors.length > 0 ? getPropertyRows({ ...getHolder(scope, item, path), showsEmpty: false }, descriptors) : [];
  // In a single line, the first row of a group needs no number.
  return rows.map((row) => ({ ...row, name: row.name.replace(/^\[1\] /, '') }));
};
