import type { DependencyCondition } from './dependencyCondition.ts';

/** The list whose rows a property can be chosen from: it keeps the row's id. */
export interface PropertySource {
  /** Which item has the list. */
  readonly level: 'model' | 'container' | 'entity';
  /**
   * Where it is in there, and what the rows are known by: "sources.*.sourceName". A keyword in braces takes the row
   * that another property of the same item has chosen: "files.{fileId}.sheets.*.title".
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
  /** The property's key in the item. Several descriptors may share one, each shown under its own `dependency`. */
  readonly fieldKeyword?: string;
  readonly fieldType: InputKind;
  /** The editor or picker; for pickers of model items, what they offer, from one source or several. */
  readonly template?: string | readonly string[];
  readonly templateOptions?: TemplateOptions;
  readonly valueType?: ValueType;
  /** A text input whose value is stored as a number when it reads as one. */
  readonly number?: boolean;
  readonly multi?: boolean;
  readonly uniqueItems?: boolean;
  readonly typeable?: boolean;
  readonly placeholder?: string;
  readonly inputPlaceholder?: string;
  readonly labelOffset?: number;
  readonly readonly?: boolean;
  /** Never shown, though the item keeps the property. */
  readonly hidden?: boolean;
  /** A person's own folder for the target brings it. */
  readonly isCustom?: boolean;

  // Choices and values
  readonly options?: readonly DescriptorOption[];
  readonly data?: 'options' | 'dependencies' | 'compositeAttributes';
  /** The choices by the value of another property, which `dependencyOptionsParameter` names. */
  readonly dependencyOptions?: Readonly<Record<string, readonly DescriptorOption[]>>;
  readonly dependencyOptionsParameter?: string;
  readonly withEmptyOption?: boolean;
  readonly disabledOption?: boolean;
  readonly defaultValue?: unknown;
  readonly addDefault?: boolean;
  readonly colorPickerOptions?: { readonly showAlpha?: boolean };
  readonly adapters?: readonly DescriptorAdapter[];
  readonly propertySource?: PropertySource;
  /** How many entries the list may have. */
  readonly limit?: number;

  // Nested properties
  readonly structure?: readonly PropertyDescriptor[];
  readonly parentType?: string;
  /** The record inside the item that holds the property. */
  readonly parentObject?: string;
  readonly isCompositeKey?: boolean;
  readonly groupControl?: boolean;
  readonly isReversed?: boolean;
  readonly isCollapsedForcefully?: boolean;
  readonly preserveOnCleanDependencies?: boolean;
  readonly canBeUnlinked?: boolean;
  readonly minimumNumberOfValues?: number;
  readonly shouldMoveErdNodes?: boolean;

  // Names of the actions that apply changes; '' where nothing changes
  readonly changeAction?: string;
  readonly addAction?: string;
  readonly removeAction?: string;
  readonly moveAction?: string;
  readonly onCoupleAction?: string;
  readonly modalAction?: string;
  readonly addTagAction?: string;
  readonly removeTagAction?: string;
  readonly moveTagUpAction?: string;
  readonly moveTagDownAction?: string;
  readonly changeTagTypeAction?: string;
  readonly editCustomValueAction?: string;
  readonly moveIndexSideEffectsAction?: string;
  readonly sideEffectActions?: { readonly onSelect?: { readonly action: string } };
  readonly fallbackValueKeyword?: string;
  readonly setFieldPropertyBy?: string;

  // When it is shown, and when it can be edited
  readonly dependency?: DependencyCondition;
  readonly disabledOnCondition?: DependencyCondition;
  readonly disabled?: boolean;
  readonly disabledOnTab?: 'view';
  readonly disableForDefinitions?: boolean;
  readonly enableForReference?: boolean;
  readonly arrayItem?: boolean;
  readonly arrayItemDisabled?: boolean;
  /** The entity holds the fields of this snippet, as far as they fit the property's value. */
  readonly snippetDependency?: { readonly name: string; readonly dependency?: DependencyCondition };
  /** Which fields can be chosen, or the condition that entities must meet. */
  readonly filter?: FieldFilter | DependencyCondition;
  readonly disabledItemStrategy?: readonly { readonly type: string; readonly parameters?: readonly string[] }[];
  readonly shadowState?: boolean;

  // A property of another item, whose id this item holds
  readonly referencedInput?: boolean;
  readonly entityType?: string;
  readonly entityProperty?: string;
  readonly entityPropertyId?: string;

  // Checks
  readonly shouldValidate?: boolean;
  readonly validation?: DescriptorValidation;
  readonly validationRules?: { readonly beforeApply?: boolean; readonly shouldBeJson?: boolean };
  /** A star beside the name. An empty value is wrong only by `validation.required`. */
  readonly requiredProperty?: boolean;
  readonly minValue?: number;
  readonly maxValue?: number;
  readonly step?: number;
  readonly allowNegative?: boolean;
  readonly removeLineBreak?: boolean;

  // Help, documentation and interchange
  readonly fieldTooltip?: DescriptorTooltip;
  readonly tooltip?: string;
  readonly usePrefix?: boolean;
  readonly skipTooltipPrefix?: boolean;
  readonly helpUrl?: string;
  readonly helpInfo?: HelpInfo;
  readonly markdown?: boolean;
  /** It is typed in the pane itself with all its lines. */
  readonly hasLines?: boolean;
  readonly addTimestampButton?: boolean;
  readonly excludeInDocumentation?: boolean;
  /** The caption where several levels stand side by side, as in a spreadsheet's header. */
  readonly propertyNameFull?: string;
  readonly excelConfigType?: InputKind;
  readonly erdIndexAbbr?: string;
  readonly erdIndexSimple?: boolean;
  readonly typeDecorator?: unknown;
  /** As much a part of the type as what a `typeDecorator` shows, though it isn't shown with it. */
  readonly isTypeSize?: true;

  // Names and keys
  readonly coupledBy?: string;
  /** Set on the way to the pane: the only visible one of a pair of coupled names. */
  readonly isAlone?: boolean;
  /** Set on the way to the pane: why there is nothing to choose. */
  readonly fixedTooltipMessage?: string;
  readonly uniqueFieldKey?: string;
  readonly types?: readonly string[] | Readonly<Record<string, unknown>>;
  readonly multiple?: boolean;
  readonly disableOrder?: boolean;

  // Forms in a window of their own
  readonly dataToLoad?: string;
  readonly exclude?: string;
  readonly returnValue?: boolean;
  readonly modalName?: string;
}

/** Which input edits the property, and with it what is stored. Plugins may name kinds of their own. */
export type InputKind = BuiltInInputKind | (string & {});

export const inputKinds = [
  /** One line. With `multi`, several texts; with `number`, a number where it reads as one. */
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
  /** The id of an item. `template` says of which kind: "containers", "entities", "views", "definitions". */
  'selecthashed',
  /** The ids of several such items. */
  'multiselect',
  /** A business name and a technical one that follow each other. */
  'coupled',
  'relationName',
  /** A text with an editor of its own: `template` is "textarea", "textAreaJson" or "codeEditor". */
  'details',
  /** A field of the entity, chosen in a tree. */
  'detailshashed',
  /** Several such fields in an order, each with one of the `types`, such as "ascending". */
  'tagInput',
  'fieldList',
  /** They become the primary key. */
  'primaryKeySetter',
  /** They belong to any entity of the container. */
  'bucketTagInput',
  /** Where fields come from. */
  'groupSourceInput',
  /** Rows that can be added, each with the properties of `structure`. */
  'group',
  /** One such row. */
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

/** Offered when the property changes to a value for which the condition holds. */
export interface DescriptorAdapter {
  readonly dependency: DependencyCondition;
  readonly adapter: string;
}

export type DescriptorTooltip =
  | string
  | Readonly<Partial<Record<'general' | 'add' | 'delete' | 'select' | 'edit' | 'disabled', TooltipText>>>;

type TooltipText = string | readonly { readonly tooltip: string; readonly dependency?: DependencyCondition }[];

/** The value is wrong as soon as one test that is present fails. */
export interface DescriptorValidation {
  /** An empty value has to match it, too. */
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

/** What a box beside the property explains. Title and content may be keys of the string table. */
export interface HelpInfo {
  readonly title?: string;
  /** With links and emphasis, if need be. */
  readonly content?: string;
  /** By name. "contactSupport" begins a letter that asks for the feature. */
  readonly buttons?: readonly string[];
  readonly featureNameForHelp?: string;
}

/** Settings of the editor or picker that `template` names. */
export interface TemplateOptions {
  readonly entityName?: boolean;
  readonly divider?: string;
  readonly front?: boolean;
  readonly ending?: { readonly document?: string; readonly array?: string; readonly default?: string };
  readonly lastArray?: boolean;
  readonly rootTemplate?: string;
  readonly allowCustomValue?: boolean;
  readonly checkbox?: boolean;
  readonly countStrategy?: string;
  readonly maxField?: number;
  readonly root?: boolean;
  readonly topLevel?: boolean;
  readonly addType?: boolean;
  readonly maxFields?: number;
  readonly multiple?: boolean;
  readonly delimiter?: string;
  readonly setFieldPropertyByPath?: string;
  readonly editorDialect?: string;
  readonly hasToggler?: boolean;
  /** Offers only what lies in the selected container, or in none. */
  readonly selectedBucketEntitiesOnly?: boolean;
}
