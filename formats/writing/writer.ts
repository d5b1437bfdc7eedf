import type { GenerationChoice, ScriptFormat, ScriptKind } from '../../config/registry/scriptKind.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import type { Delta } from '../delta/delta.ts';
import type { QuotingType } from '../jsonSchema/texts.ts';
import type { DefinitionsRender, SchemaType } from '../jsonSchema/writeSchema.ts';
import type { EvaluateFakes } from '../samples/sampleDocument.ts';

/**
 * Writes one kind of script. It creates texts, and knows nothing of panels, files or commands. A level that it leaves
 * out is composed of the one below: a container of its entities and views, the model of its containers. The kind's
 * configuration says which levels are offered to a person.
 */
export interface ScriptWriter {
  /** An edge of a graph is passed as an entity. So is a view, if there is no `view`. */
  readonly entity?: (job: ScriptJob, entity: Entity) => Written;
  readonly view?: (job: ScriptJob, view: View) => Written;
  readonly container?: (job: ScriptJob, chosen: ChosenContainer) => Written;
  readonly model?: (job: ScriptJob, containers: readonly ChosenContainer[]) => Written;
  /** Needed for one file per entity: returns the container's own script, and one for each entity and view. */
  readonly separated?: (job: ScriptJob, chosen: ChosenContainer) => SeparatedScripts | Promise<SeparatedScripts>;
  /** Writes the script that updates the old model of a delta. Without this, a delta model is written like any other. */
  readonly alter?: (job: ScriptJob, delta: Delta) => Written;
  /** Writes the model's definitions, if they are a separate document. */
  readonly definitions?: (job: ScriptJob) => Written;
  /**
   * Replaces `entity` for files that may be larger than memory: each portion is created when the last one has been
   * written.
   */
  readonly portions?: (job: ScriptJob, entity: Entity) => AsyncIterable<string>;
  /** Finds the faults in a script of this kind. */
  readonly validate?: (job: ScriptJob, script: string) => readonly ScriptMessage[] | Promise<readonly ScriptMessage[]>;
}

export interface ScriptJob {
  readonly target: TargetConfigs;
  /**
   * The whole model, for lookups, as `prepareModel` returned it. For writers that comment, everything deactivated has
   * `isActivated: false`, including the content of deactivated containers. Other writers don't get such items.
   */
  readonly model: Model;
  /** The model's relationships, also where a person has left the foreign keys out: views join their tables by them. */
  readonly relationships?: readonly RelationshipRecord[] | undefined;
  /** For files with pictures of the diagrams. */
  readonly layout?: ErdLayout | undefined;
  /** An address that opens the model on any computer with this application, for files with links to it. */
  readonly modelLink?: string | undefined;
  readonly kind: ScriptKind;
  /** One of the kind's `options`, if it has any. */
  readonly format: ScriptFormat | undefined;
  readonly options: ScriptOptions;
  /**
   * To be awaited for each entity and view of a container: it lets the window draw, and throws after a cancellation.
   */
  readonly progress: (name: string) => Promise<void>;
  /** For scripts that are saved to a file: the definition of another file, with its link relative to the script. */
  readonly seenFromFile?: ((definition: Definition) => Definition) | undefined;
  /** Reports a sentence about a script that runs, but may not do what the person expects. */
  readonly warn?: ((warning: string) => void) | undefined;
  /** For `getSampleDocument`. Missing where no foreign code can run. */
  readonly evaluateFakes?: EvaluateFakes | undefined;
  /** Runs a method of the target's plugin in its own process. */
  readonly callPlugin: (method: string, data: unknown) => Promise<unknown>;
}

/** The person's choices. */
export interface ScriptOptions {
  /** "ui": for a panel. */
  readonly origin?: 'ui' | 'menu' | 'terminal';
  /** Whether it runs immediately, without anybody reading it before. */
  readonly isAppliedByCommand?: boolean;
  /** Whether to write the script that updates existing objects, instead of the one that creates them. */
  readonly isUpdate?: boolean;
  /**
   * The kind's switches by id: `minify`, `includeSamples`. A writer gets all of them, as chosen or with their defaults.
   */
  readonly additionalOptions?: Readonly<Record<string, unknown>>;
  /**
   * Choices by keyword. A writer gets all options of the kind. Ignored parts have been removed from the model by then.
   */
  readonly scriptGenerationOptions?: Readonly<Record<string, GenerationChoice>>;
  readonly sortPrimaryKeysToTop?: boolean;
  /** For validating a script that refers to files in the model's folder. */
  readonly modelDirectory?: string | undefined;

  /** The number of samples for each entity, one by default. */
  readonly numberOfDocuments?: number;
  readonly fakerLocalization?: string;
  readonly jsonDataType?: 'json' | 'bson';

  readonly jsonSchemaType?: SchemaType;
  readonly definitionsRender?: DefinitionsRender;
  readonly schemaDraftVersion?: JsonSchemaDraft;
  readonly quotingType?: QuotingType;
}

/** A container with its chosen objects, in the model's order. */
export interface ChosenContainer {
  /** Nothing for objects without a container, which come first. */
  readonly container?: Container;
  readonly entities: readonly Entity[];
  readonly views: readonly View[];
}

export type Written = Script | Promise<Script>;

/** Several parts are tabs in a panel, and are joined in a file: the statements, then "Sample data". */
export type Script = string | readonly ScriptPart[];

export interface ScriptPart {
  readonly title?: string;
  readonly script: string;
  /** The name of an entity's file, which is then outside of its container's folder. */
  readonly fileName?: string;
}

interface SeparatedScripts {
  readonly container: string;
  readonly entities: readonly NamedScript[];
  readonly views: readonly NamedScript[];
}

export interface NamedScript {
  readonly name: string;
  readonly script: string;
}

export interface ScriptMessage {
  /** "error", "warning", "info" or "success". */
  readonly type: string;
  readonly title: string;
  /** The place in the script. */
  readonly label?: string;
  readonly context?: string;
}
