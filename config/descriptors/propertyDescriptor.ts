import type { DependencyCondition } from './dependencyCondition.ts';

/** The list with the rows that can be chosen for a property, which stores the row's id. */
export interface PropertySource {
  /** The kind of item that has the list. */
  readonly level: 'model' | 'container' | 'entity';
  /**
   * The path to the rows in that item, and to their names: "sources.*.sourceName". A keyword in braces stands for the
   * row that was chosen for another property of the same item: "files.{fileId}.sheets.*.title".
   */
  readonly source: string;
}

/**
 * One property of a model item: how it is called, entered, stored, checked and preset. The properties pane, validation,
 * new items, documentation and spreadsheets all read the same descriptors.
 *
 * Captions and tooltips are either texts or keys of the string table (`PROPERTIES_PANE___DESCRIPTION`). Who reads a
 * level through its getter (`levels/`) gets texts.
 *
 * Plugins may bring keys that aren't listed here. Copies keep them.
 */
export interface PropertyDescriptor {
  readonly fieldName?: string;
  /** The property's key in the item. Several descriptors may have the same, each with its own `dependency`. */
  readonly fieldKeyword?: string;
  readonly fieldType: InputKind;
  /** The editor or picker. For pickers of model items, the items that they offer, from one or several sources. */
  readonly template?: string | readonly string[];
  readonly templateOptions?: TemplateOptions;
  readonly valueType?: ValueType;
  /** For a text input whose value is stored as a number if it is one. */
  readonly number?: boolean;
  readonly multi?: boolean;
  /** With `multi`: whether an entry that is there already isn't taken again. */
  readonly uniqueItems?: boolean;
  readonly typeable?: boolean;
  readonly placeholder?: string;
  readonly inputPlaceholder?: string;
  readonly labelOffset?: number;
  readonly readonly?: boolean;
  /** Whether the property is never shown, though the item has it. */
  readonly hidden?: boolean;
  /** Whether the property was added by a person's own folder for the target. */
  readonly isCustom?: boolean;

  // Choices and values
  readonly options?: readonly DescriptorOption[];
  readonly data?: 'options' | 'dependencies' | 'compositeAttributes';
  /** The choices by the value of another property, named by `dependencyOptionsParameter`. */
  readonly dependencyOptions?: Readonly<Record<string, readonly DescriptorOption[]>>;
  readonly dependencyOptionsParameter?: string;
  readonly withEmptyOption?: boolean;
  readonly disabledOption?: boolean;
  readonly defaultValue?: unknown;
  readonly colorPickerOptions?: { readonly showAlpha?: boolean };
  readonly adapters?: readonly DescriptorAdapter[];
  readonly propertySource?: PropertySource;
  /** The highest number of entries in the list. */
  readonly limit?: number;

  // Nested properties
  readonly structure?: readonly PropertyDescriptor[];
  /** The record of the item that contains the property. */
  readonly parentObject?: string;
  readonly isCompositeKey?: boolean;
  readonly isReversed?: boolean;
  readonly isCollapsedForcefully?: boolean;
  readonly preserveOnCleanDependencies?: boolean;
  readonly canBeUnlinked?: boolean;
  readonly minimumNumberOfValues?: number;

  // Names of the actions that apply changes, or '' if nothing changes.
  readonly changeAction?: string;
  readonly addAction?: string;
  readonly removeAction?: string;
  readonly moveAction?: string;
  readonly onCoupleAction?: string;
  readonly sideEffectActions?: { readonly onSelect?: { readonly action: string } };
  readonly fallbackValueKeyword?: string;
  readonly setFieldPropertyBy?: string;

  // The conditions for showing and editing the property.
  readonly dependency?: DependencyCondition;
  readonly disabledOnCondition?: DependencyCondition;
  readonly disabled?: boolean;
  readonly disabledOnTab?: 'view';
  readonly disableForDefinitions?: boolean;
  readonly enableForReference?: boolean;
  readonly arrayItem?: boolean;
  readonly arrayItemDisabled?: boolean;
  /** Gives the entity the fields of this snippet, as far as they match the property's value. */
  readonly snippetDependency?: { readonly name: string; readonly dependency?: DependencyCondition };
  /** The fields that can be chosen, or a condition for entities. */
  readonly filter?: FieldFilter | DependencyCondition;
  readonly disabledItemStrategy?: readonly { readonly type: string; readonly parameters?: readonly string[] }[];

  // A property of another item, whose id this item holds
  readonly referencedInput?: boolean;
  readonly entityProperty?: string;
  readonly entityPropertyId?: string;

  // Checks
  readonly validation?: DescriptorValidation;
  readonly validationRules?: { readonly beforeApply?: boolean; readonly shouldBeJson?: boolean };
  /** Shows a star beside the name. Only `validation.required` makes an empty value wrong. */
  readonly requiredProperty?: boolean;
  readonly minValue?: number;
  readonly maxValue?: number;
  readonly step?: number;
  readonly allowNegative?: boolean;
  readonly removeLineBreak?: boolean;

  // Help, documentation and interchange
  readonly fieldTooltip?: DescriptorTooltip;
  readonly usePrefix?: boolean;
  readonly skipTooltipPrefix?: boolean;
  readonly helpUrl?: string;
  readonly helpInfo?: HelpInfo;
  readonly markdown?: boolean;
  /** Whether it is edited in the properties pane itself, with several lines. */
  readonly hasLines?: boolean;
  readonly addTimestampButton?: boolean;
  readonly excludeInDocumentation?: boolean;
  /** The caption for places with several levels beside each other, such as the header of a spreadsheet. */
  readonly propertyNameFull?: string;
  readonly excelConfigType?: InputKind;
  readonly erdIndexAbbr?: string;
  readonly erdIndexSimple?: boolean;
  readonly typeDecorator?: unknown;
  /** Whether it belongs to the type like the properties that a `typeDecorator` shows, though it isn't shown there. */
  readonly isTypeSize?: true;

  // Names and keys
  readonly coupledBy?: string;
  /** Set when the descriptor is prepared for the properties pane: it is the only visible one of two coupled names. */
  readonly isAlone?: boolean;
  /** Set when the descriptor is prepared for the properties pane: the reason why there is nothing to choose. */
  readonly fixedTooltipMessage?: string;
  readonly types?: readonly string[] | Readonly<Record<string, unknown>>;
  readonly disableOrder?: boolean;

  // Forms in a window of their own.
  readonly dataToLoad?: string;

  // Plugins may write these as well, and built-in targets have some. Nothing in the application reads them.
  readonly addDefault?: boolean;
  readonly parentType?: string;
  readonly groupControl?: boolean;
  readonly shouldMoveErdNodes?: boolean;
  readonly modalAction?: string;
  readonly addTagAction?: string;
  readonly removeTagAction?: string;
  readonly moveTagUpAction?: string;
  readonly moveTagDownAction?: string;
  readonly changeTagTypeAction?: string;
  readonly editCustomValueAction?: string;
  readonly moveIndexSideEffectsAction?: string;
  readonly shadowState?: boolean;
  readonly entityType?: string;
  readonly shouldValidate?: boolean;
  readonly tooltip?: string;
  readonly uniqueFieldKey?: string;
  readonly multiple?: boolean;
  readonly exclude?: string;
  readonly returnValue?: boolean;
  readonly modalName?: string;
}

/** The input for the property, which also determines what is stored. Plugins may have other kinds. */
export type InputKind = BuiltInInputKind | (string & {});

export const inputKinds = [
  /** One line. With `multi`, several texts; with `number`, a number if the text is one. */
  'text',
  /** A number, within `minValue` and `maxValue`. */
  'numeric',
  'checkbox',
  /** One of the `options`. */
  'select',
  /** The type of a field. */
  'addableSelect',
  /** Several of the `options`. */
  'multipleCheckboxSelect',
  /** The id of an item. `template` has the kind: "containers", "entities", "views", "definitions". */
  'selecthashed',
  /** The ids of several such items. */
  'multiselect',
  /** A business name and a technical one that are derived from each other. */
  'coupled',
  'relationName',
  /** A text with its own editor: `template` is "textarea", "textAreaJson" or "codeEditor". */
  'details',
  /** A field of the entity, chosen in a tree. */
  'detailshashed',
  /** Several such fields in an order, each with one of the `types`, such as "ascending". */
  'tagInput',
  'fieldList',
  /** The same, for fields that become the primary key. */
  'primaryKeySetter',
  /** The same, for fields of all entities in the container. */
  'bucketTagInput',
  /** The sources of fields. */
  'groupSourceInput',
  /** Rows that can be added, each with the properties of `structure`. */
  'group',
  /** A single such row. */
  'block',
  'shardingBlock',
  'colorPicker',
  'fontStyleSelect',
  /** An address that can be opened. */
  'editableLink',
  /** A value of the field's own type: a default or a sample. */
  'dynamicField',
  'dynamic',
  'multipleLabel',
  'referencePath',
  /** Only a heading. */
  'empty',
  'title',
  /** Several texts. */
  'multipleText',
] as const;

export type BuiltInInputKind = (typeof inputKinds)[number];

type ValueType = 'string' | 'boolean' | 'bool' | 'number' | 'integer' | 'array' | 'object' | 'asFieldType';

export type DescriptorOption =
  | string
  | number
  | { readonly name: string; readonly value: unknown; readonly [key: string]: unknown };

export interface FieldFilter {
  readonly field: string;
  readonly list: readonly string[];
}

/** A change of the model that is offered when the property gets a value for which the condition holds. */
export interface DescriptorAdapter {
  readonly dependency: DependencyCondition;
  readonly adapter: string;
}

export type DescriptorTooltip =
  | string
  | Readonly<Partial<Record<'general' | 'add' | 'delete' | 'select' | 'edit' | 'disabled', TooltipText>>>;

type TooltipText = string | readonly { readonly tooltip: string; readonly dependency?: DependencyCondition }[];

/** The value is wrong if one of these tests fails. */
export interface DescriptorValidation {
  /** An empty value also has to match. */
  readonly regex?: string;
  readonly minLength?: number;
  readonly maxLength?: number;
  readonly enum?: readonly unknown[];
  readonly const?: unknown;
  readonly required?: boolean;
  readonly in?: string;
  readonly indexKey?: string;
  readonly enableForIndexKeys?: readonly string[];
  readonly disableForIndexKeys?: readonly string[];
}

/** The content of a help box beside the property. Title and content may be keys of the string table. */
export interface HelpInfo {
  readonly title?: string;
  /** May contain links and emphasis. */
  readonly content?: string;
  /** The names of the buttons. "contactSupport" begins a letter that asks for the feature. */
  readonly buttons?: readonly string[];
  readonly featureNameForHelp?: string;
}

/** Settings of the editor or picker that `template` names. */
export interface TemplateOptions {
  readonly entityName?: boolean;
  readonly divider?: string;
  readonly front?: boolean;
  readonly ending?: { readonly document?: string; readonly array?: string; readonly default?: string };
  readonly rootTemplate?: string;
  readonly allowCustomValue?: boolean;
  readonly checkbox?: boolean;
  readonly countStrategy?: string;
  readonly maxField?: number;
  readonly maxFields?: number;
  readonly multiple?: boolean;
  readonly delimiter?: string;
  readonly setFieldPropertyByPath?: string;
  readonly editorDialect?: string;
  /** Whether only items are offered that are in the selected container, or in none. */
  readonly selectedBucketEntitiesOnly?: boolean;
  /** Whether a container's key can also be made of the container itself. */
  readonly root?: boolean;
  /** Whether a container's key is only made of fields at the top of their entities. */
  readonly topLevel?: boolean;

  // Plugins may write these as well, and built-in targets have some. Nothing in the application reads them.
  readonly lastArray?: boolean;
  readonly addType?: boolean;
  readonly hasToggler?: boolean;
}
