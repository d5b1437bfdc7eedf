/**
 * Plugins bring targets. Each lies in a folder of its own. A new or changed plugin takes part from the next
 * `plugins:read` on.
 */
export interface PluginChannels {
  /**
   * Returns all that a window builds its targets from. With a target's key or name, it reads only the plugin of that
   * target.
   */
  'plugins:read': (request: PluginReading) => PluginsContent;
  /** Keeps a target that a window has built from a plugin, so that the next start needn't. */
  'plugins:keepBuilt': (target: BuiltTarget) => void;
  'plugins:forgetBuilt': () => void;
  'plugins:list': () => PluginsOverview;
  /** Lists the plugins of the registry; none as long as no registry is set. Rejects when it can't be reached. */
  'plugins:listAvailable': () => readonly RegisteredPlugin[];
  /** Describes the plugin in an archive on this computer, without installing it. */
  'plugins:readArchive': (request: { readonly path: string }) => PluginDescription;
  /** Installs a plugin from an archive on this computer, or one that is available. It replaces an installed version. */
  'plugins:install': (source: { readonly path: string } | { readonly plugin: AvailablePlugin }) => InstalledPlugin;
  /** Ends the window's installation with a cancellation, unless the plugin is in its place already. */
  'plugins:cancel': () => void;
  /** Changes the address of the registry's list. Its other addresses stay. */
  'plugins:setRegistry': (request: { readonly listAddress: string }) => void;
  'plugins:remove': (request: { readonly path: string }) => void;
  'plugins:switch': (request: { readonly path: string; readonly isDisabled: boolean }) => void;
  /** Returns the folder in which a person changes a target, and creates it if it is missing. */
  'plugins:prepareCustomization': (request: {
    readonly target: string;
    readonly customPropertiesPath?: string;
    /** Whether each level without a file gets one to start from. */
    readonly withTemplates?: boolean;
  }) => string;
  /** Tells the window that installs how far the download is. */
  'plugins:downloading': (progress: { readonly received: number; readonly total?: number }) => void;
}

export interface PluginReading {
  readonly target?: string;
  /** Whether only the plugins that come with the application are read, installed or not. */
  readonly isIncluded?: true;
  /** The folder that holds a folder for each target that the person has changed. Without it, the application's own. */
  readonly customPropertiesPath?: string;
  /** Names the code that builds the targets. With it, plugins bring those that this code has built before. */
  readonly buildId?: string;
}

export interface BuiltTarget {
  /** The name of its plugin. */
  readonly name: string;
  /** The `builtKey` of that plugin. */
  readonly key: string;
  readonly text: string;
}

export interface PluginsContent {
  readonly plugins: readonly PluginFolder[];
  /** A sentence for each plugin that is made for other versions of the application. */
  readonly incompatible?: readonly string[];
  /** By the target's key, the content of the person's own folder for it. */
  readonly customizations: Readonly<Record<string, FolderContent>>;
  readonly optionFiles?: OptionFiles;
}

/** By the target's key, then by their names without ".json": the files of options in those folders. */
export type OptionFiles = Readonly<Record<string, Readonly<Record<string, unknown>>>>;

export interface FolderContent {
  readonly path?: string;
  readonly files: readonly TextFile[];
  /** Why nothing could be read. */
  readonly problem?: string;
}

export interface PluginFolder extends FolderContent {
  readonly name: string;
  readonly path: string;
  /** Stands for all that its target is built from. */
  readonly builtKey?: string;
  /** The target that was built from the same before. */
  readonly built?: string;
}

/** With its path inside of the folder: "types/string.json". */
export interface TextFile {
  readonly path: string;
  readonly text: string;
}

export interface PluginsOverview {
  /** Where plugins lie. */
  readonly folder: string;
  readonly installed: readonly InstalledPlugin[];
  readonly included: readonly IncludedPlugin[];
  /** Empty as long as no registry is set: then nobody is asked. */
  readonly registryAddress: string;
  /** An administrator can keep people from installing plugins, and the application from looking for newer ones. */
  readonly canInstall: boolean;
  readonly canCheckForUpdates: boolean;
}

export interface PluginDescription {
  /** As in its package file. In upper case, it is the target's key. */
  readonly name: string;
  readonly title: string;
  readonly version?: string;
  readonly description?: string;
  /** The address of its logo, with the picture in it. */
  readonly icon_url?: string | undefined;
  /** Whether it works with this version of the application. */
  readonly isCompatible: boolean;
}

export interface InstalledPlugin extends PluginDescription {
  readonly path: string;
  readonly isDisabled: boolean;
  readonly isApiTarget?: boolean;
}

export interface RegisteredPlugin extends PluginDescription {
  readonly version: string;
  /** The account that holds the plugin's repository. */
  readonly author: string;
  readonly repository?: string;
  readonly isInstalled: boolean;
  /** Whether the installed version is an older one. */
  readonly isUpdate: boolean;
}

/** One that comes with the application. Nobody has to be asked for it. */
export interface IncludedPlugin extends Omit<RegisteredPlugin, 'author' | 'repository'> {
  readonly author?: undefined;
  readonly repository?: undefined;
}

/** One that can be installed by its name. */
export type AvailablePlugin = IncludedPlugin | RegisteredPlugin;

/**
 * The setting `pluginRegistry`: where plugins are listed and where they come from. It is empty at first, and as long as
 * it is, the application asks nobody.
 */
export interface PluginRegistrySetting {
  /** A JSON file with the list of plugins. */
  readonly listAddress: string;
  readonly filesAddress?: string;
  readonly apiAddress?: string;
  readonly siteAddress?: string;
}

declare module '../messages/channels.ts' {
  interface Channels extends PluginChannels {}
}
