import type { TargetConfigs } from '../../config/target.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ModelSourceMeta } from '../../common/git/modelSource.ts';
import type { ModelReading } from '../../formats/modelFile/readModelFile.ts';
import type { CommonVersion } from '../../compare/merging/compareWithBase.ts';
import type { Document } from '../../model/document.ts';
import type { Model } from '../../model/model.ts';
import type { FileLink } from '../../modelling/external/links.ts';
import { defineHook } from '../frame/hook.ts';
import type { Host, TypedText } from '../host/host.ts';
import type { OpeningSource } from '../store/options.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';

/** Another model is in the window now, a new one or one that was opened. */
export const modelShown = defineHook<() => Thunk<unknown>>();

/** What the window's title says of the open model besides its name: " - shop : main". Empty where that is nothing. */
export const titleAdditions = defineHook<(state: WindowState) => string>();

/** Shows where the conflicts in the file of the open model are solved; undefined for a file in no repository. */
export const conflictSolving = defineHook<(state: WindowState) => Thunk | undefined>();

/**
 * Work of a feature that isn't saved with the open model, and would be lost with the window, or already when another
 * model is opened.
 */
export interface UnsavedWork {
  readonly goesWith: 'model' | 'window';
  readonly mayBeThere: (state: WindowState) => boolean;
  /** The texts of it that a person has typed. */
  readonly readTexts?: (state: WindowState) => readonly TypedText[];
  /** What a person is told who saves the model, and may think that this is saved, too. */
  readonly notSaved?: TextKey;
  /** Asks the person, if there is such work. */
  readonly mayClose: Thunk<Promise<boolean>>;
}

export const unsavedWork = defineHook<UnsavedWork>();

/** Work that isn't in the model yet, and has to outlast a crash all the same. */
export interface KeptWork {
  /** The ending of its files. */
  readonly name: string;
  /** What can be written as JSON; nothing where there is no such work now. */
  readonly read: (state: WindowState, host: Host) => unknown;
}

export const keptWork = defineHook<KeptWork>();

/** The open model, and what somebody else has put into its file. */
export interface OpenVersions {
  readonly left: Document;
  readonly right: Document;
  /** The version from which both come, where it is known. */
  readonly base?: CommonVersion | undefined;
  readonly path: string;
}

/** Lets the person make one model of both; nothing comes back when they leave it. */
export const versionsMerged = defineHook<(versions: OpenVersions) => Thunk<Promise<Document | undefined>>>();

/** The start has opened what it was asked to, and offered a backup. Each entry waits for the one before: they may ask. */
export const windowStarted = defineHook<Thunk<Promise<unknown>>>();

export type PluginNeed = Extract<ModelReading, { readonly kind: 'missingPlugin' | 'oldPlugin' }>;

/** A model that is not a file on this computer. */
export interface FetchedModel {
  /** As people call it: the name of its file. */
  readonly name: string;
  readonly text: string;
  /** Where it is kept, if anywhere. */
  readonly source?: ModelSourceMeta | undefined;
}

/** Reaches such models. */
export interface ModelSources {
  /** Fetches the model as it is there now; undefined after a cancel, or after a failure that the person was told of. */
  readonly fetchModel: (source: ModelSourceMeta) => Thunk<Promise<FetchedModel | undefined>>;
  /** Lets the person choose one of them, or a file of this computer, beginning there. */
  readonly chooseModel: (source: OpeningSource) => Thunk<Promise<FetchedModel | string | undefined>>;
  /** Writes the open model back to where it came from, or to where the person says. Tells whether it is saved. */
  readonly saveModel: Thunk<Promise<boolean>>;
  /** Opens the model that an address of this application leads to. */
  readonly openLink: (address: string) => Thunk<Promise<unknown>>;
}

/** A window has one of them; a command has none. */
export const modelSources = defineHook<ModelSources>();

/** A model can't be opened with the installed plugins. An entry that has changed them answers with true. */
export const pluginNeeded = defineHook<(need: PluginNeed) => Thunk<Promise<boolean>>>();

/** Brings targets that aren't installed yet. */
export interface TargetSupply {
  /** Targets that a person may expect to be there already. */
  readonly findMissing: Thunk<Promise<readonly TargetConfigs[]>>;
  /** Tells whether it is there now. */
  readonly install: (link: string) => Thunk<Promise<boolean>>;
  /** Shows what there is, until the person has installed one or doesn't want to. */
  readonly choose: Thunk<Promise<void>>;
}

/** A window has one of them; a command has none. */
export const targetSupply = defineHook<TargetSupply>();

export interface RememberedWithModel {
  readonly name: string;
  readonly read: (state: WindowState) => unknown;
  /** Gets an empty record for a model that was never open here. The record may have been written by another version. */
  readonly restore: (kept: Readonly<Record<string, unknown>>) => Thunk;
}

/** What a feature remembers of how the person last worked on a model. */
export const rememberedWithModel = defineHook<RememberedWithModel>();

export interface DefinitionFiles {
  /** The files whose definitions the model uses. Without any, nothing is asked. */
  readonly findLinks: (model: Model) => readonly FileLink[];
  readonly question: TextKey;
  /** Runs when the model is shown: what it changes can be undone, and isn't saved yet. */
  readonly update: Thunk<Promise<unknown>>;
}

/**
 * Other files whose definitions a model holds. When the model is opened, the person is asked whether to read them
 * again.
 */
export const definitionFiles = defineHook<DefinitionFiles>();
