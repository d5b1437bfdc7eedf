import type {} from '../../common/channels/settings.ts';
import type { GitProviderId } from '../../common/git/providers.ts';
import type { ConflictSide } from '../../common/git/records.ts';
import { memoize } from '../../common/memoize.ts';
import type { DisplayOptions } from '../../model/layout.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { defaultNamingOptions, type NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';
import { autoSaveSuspended, isEdited } from './openFile.ts';
import { saveSetting } from './savedSettings.ts';
import { createSlice } from './slice.ts';
import type { WindowState } from './state.ts';
import type { Thunk } from './store.ts';

/** What a person chose for all models. It lasts beyond a run, and is the same in all windows. */
export interface OptionsState {
  readonly general: {
    /** How arranging lines up the entities that have neither fields nor lines. */
    readonly alignEmptyEntities: 'none' | 'vertical' | 'horizontal';
    /** Changes go into the model's file by themselves, not only into a backup. */
    readonly autoSave: boolean;
    /** Boxes take the size of their content, unless a person has said otherwise for one of them. */
    readonly autoHeight: boolean;
    readonly autoWidth: boolean;
    /** Whether targets that were built from plugins are kept for the next start. */
    readonly cachesPlugins: boolean;
    readonly checkForPluginUpdates: boolean;
    /** Whether to check for updates of the application. */
    readonly checkForUpdates: boolean;
    /** Whose diagram counts where a model is merged unasked, and both sides have moved the same box. */
    readonly corruptedModelResolutionStrategy: ConflictSide;
    readonly defaultAttributeCountWhenCreateEntity: number;
    readonly defaultEntityCountWhenCreateContainer: number;
    /** The thickness of lines between the nodes of a graph. */
    readonly defaultLineThickness?: number;
    /** Tree diagrams show the details of fields. */
    readonly details: boolean;
    /** The switches of all diagrams that don't say otherwise themselves. */
    readonly diagramDisplay: DisplayOptions;
    /** Types show their format, subtype and mode, too. */
    readonly enableAbbreviationMode: boolean;
    /** New files end in ".qzv.json", so that people tell models from other data. */
    readonly enableQuorvelanExtensionSuffix: boolean;
    /** Which way a relationship leads that is drawn on a diagram, and with Ctrl held. */
    readonly fkBehaviorDnd: ConnectingDirection;
    readonly fkBehaviorCtrlDnd: ConnectingDirection;
    /** The style of the names of boxes that have none of their own: "bold", "italic", "underline". */
    readonly fontStyle?: readonly string[];
    readonly graphDBNodeDefaultColor?: string;
    readonly graphDBNodeDefaultSize?: number;
    /** Only for targets whose boxes have details, which are those of APIs. */
    readonly hideErdDetails: boolean;
    readonly hideModelViews: boolean;
    /** Whether lineage is enabled in new models. */
    readonly isLineageEnabled: boolean;
    /** What new models are called. Empty for the target's own name for them. */
    readonly modelNameFormat: string;
    /** In graphs, names of relationships lie along their lines. */
    readonly nameAlongTheLine: boolean;
    /** What “Open” begins with. */
    readonly openingSource: OpeningSource;
    /** Checks models when they are opened. Otherwise they keep the marks that they were saved with. */
    readonly revalidateWhenOpening: boolean;
    /** The tour of the application opens at the start. */
    readonly shouldShowAppOverview: boolean;
    /** Whether graphs show boxes with properties. */
    readonly showPropertiesBoxes: boolean;
    /** Whether graphs show the names of relationships. */
    readonly showRelationshipName: boolean;
    /** Up to this zoom diagrams are drawn as a sketch. */
    readonly sketchyErdZoomLevel: number;
    readonly sortPrimaryKeysToTop: boolean;
  };
  /** The convention of the open model's target. It is saved with the target: see `targetOptions.ts`. */
  readonly namingConvention: NamingConvention;
  readonly paths: Readonly<Record<FileCategory, string>> & {
    /** The model that new API models are made of, unless the person names another. */
    readonly apiTemplatePath: string;
    /** Holds a folder for each target that the person changed. Empty for the application's own place. */
    readonly customPropertiesPath: string;
    /** The glossary for verifying the models of targets that have none of their own. */
    readonly glossaryPath: string;
  };
}

/** What files are for. A person may name a folder for each, in which dialogs for such files start. */
export type FileCategory =
  | 'models'
  | 'forwardEngineering'
  | 'reverseEngineering'
  | 'certificates'
  | 'documentation'
  | 'externalDefinitions'
  | 'verificationReports';

/** A dialog for files, or a page of the dialog that knows repositories, too. */
export type OpeningSource = 'fileExplorer' | 'thisComputer' | GitProviderId;

export type ConnectingDirection = 'parentToChild' | 'childToParent';

const defaultOptions: OptionsState = {
  general: {
    alignEmptyEntities: 'none',
    autoSave: false,
    autoHeight: true,
    autoWidth: true,
    cachesPlugins: true,
    checkForPluginUpdates: true,
    checkForUpdates: true,
    corruptedModelResolutionStrategy: 'keepLocalChanges',
    defaultAttributeCountWhenCreateEntity: 0,
    defaultEntityCountWhenCreateContainer: 0,
    details: false,
    diagramDisplay: {},
    enableAbbreviationMode: false,
    enableQuorvelanExtensionSuffix: false,
    fkBehaviorDnd: 'parentToChild',
    fkBehaviorCtrlDnd: 'childToParent',
    hideErdDetails: false,
    hideModelViews: false,
    isLineageEnabled: false,
    modelNameFormat: '',
    nameAlongTheLine: true,
    openingSource: 'fileExplorer',
    revalidateWhenOpening: true,
    shouldShowAppOverview: false,
    showPropertiesBoxes: false,
    showRelationshipName: true,
    sketchyErdZoomLevel: 0.33,
    sortPrimaryKeysToTop: false,
  },
  namingConvention: defaultNamingOptions,
  paths: {
    models: '',
    forwardEngineering: '',
    reverseEngineering: '',
    certificates: '',
    documentation: '',
    externalDefinitions: '',
    verificationReports: '',
    apiTemplatePath: '',
    customPropertiesPath: '',
    glossaryPath: '',
  },
};

declare module './state.ts' {
  interface WindowState {
    readonly options: OptionsState;
  }
}

const options = createSlice('options', defaultOptions, {
  optionsChanged: (_, changed: OptionsState) => changed,
  namingConventionChanged: (all, namingConvention: NamingConvention) => ({ ...all, namingConvention }),
});

export const { optionsChanged, namingConventionChanged } = options.actions;

const settingsKey = 'options';

/** Takes the options from among these settings: all at the start, and later what another window changed. */
export const restoreOptions = (settings: Readonly<Record<string, unknown>>): Thunk =>
  function restoreOptionsAction(dispatch, getState) {
    const { namingConvention, general } = getState().options;
    const stored = settings[settingsKey];
    if (!isRecord(stored)) return;
    dispatch(optionsChanged({ ...readOptions(stored), namingConvention }));
    const isSwitchedOn = getState().options.general.autoSave && !general.autoSave;
    if (isSwitchedOn) dispatch(autoSaveSuspended(isEdited(getState())));
  };

export const saveOptions = (changed: OptionsState): Thunk =>
  function saveOptionsAction(dispatch, getState) {
    if (changed.general.autoSave && !getState().options.general.autoSave) dispatch(autoSaveSuspended(false));
    dispatch(optionsChanged(changed));
    void dispatch(saveSetting(settingsKey, omit(changed, ['namingConvention'])));
  };

/** After all settings were cleared. What a team keeps in that folder isn't among them, and is found again. */
export const restoreCustomPropertiesPath: Thunk<Promise<void>> = async function restoreCustomPropertiesPathAction(
  dispatch,
  getState,
) {
  const { customPropertiesPath } = getState().options.paths;
  if (customPropertiesPath) await dispatch(saveSetting(settingsKey, { paths: { customPropertiesPath } }));
};

export const changeGeneralOptions = (changes: Partial<OptionsState['general']>): Thunk =>
  function changeGeneralOptionsAction(dispatch, getState) {
    const { options: present } = getState();
    dispatch(saveOptions({ ...present, general: { ...present.general, ...changes } }));
  };

/** Whether changes of the open model go into its file by themselves. */
export const isAutoSaveOn = ({ options: { general }, openFile }: WindowState): boolean =>
  general.autoSave && !openFile.isAutoSaveSuspended;

/** A group of options that one feature brings. */
export interface OptionGroup<Group> {
  readonly get: (state: Pick<WindowState, 'options'>) => Group;
  /** Keeps the change beyond this run, and tells all windows. */
  readonly change: (changes: Partial<Group>) => Thunk;
}

const groupNames = new Set(Object.keys(defaultOptions));

export const defineOptions = <Group extends object>(name: string, defaults: Group): OptionGroup<Group> => {
  if (groupNames.has(name)) throw new Error(`Two groups of options are called "${name}"`);
  groupNames.add(name);

  const read = memoize((all: OptionsState) => readGroup(defaults, Reflect.get(all, name)));
  return {
    get: (state) => read(state.options),
    change: (changes) =>
      function changeOptionsAction(dispatch, getState) {
        const { options: present } = getState();
        dispatch(saveOptions({ ...present, [name]: { ...read(present), ...changes } }));
      },
  };
};

export const readOptions = (stored: Readonly<Record<string, unknown>>): OptionsState => {
  const groups = Object.entries(defaultOptions).map(([name, defaults]) => [name, readGroup(defaults, stored[name])]);
  return { ...stored, ...Object.fromEntries(groups) } as OptionsState;
};

/** Another version may have written the options: those that are missing, or have another form, get their defaults. */
const readGroup = <Group extends object>(defaults: Group, stored: unknown): Group => {
  const fits = ([key, value]: readonly [string, unknown]) =>
    !(key in defaults) || typeof value === typeof Reflect.get(defaults, key);
  return { ...defaults, ...(isRecord(stored) && Object.fromEntries(Object.entries(stored).filter(fits))) };
};
