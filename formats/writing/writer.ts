import type { GenerationChoice, ScriptFormat, ScriptKind } from '../../config/registry/scriptKind.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { View } from '../../model/view.ts';
import type { Delta } from '../delta/delta.ts';
import type { QuotingType } from '../jsonSchema/texts.ts';
import type { DefinitionsRender, SchemaType } from '../jsonSchema/writeSchema.ts';
import type { EvaluateFakes } from '../samples/sampleDocument.ts';

/**
 * What writes one kind of script. It makes texts and knows nothing of panels, files or commands.
 * A level that it leaves out is put together from the one below: a container of its entities and views, the model of
 * its containers. Which levels a person is offered stands in the kind's configuration.
 */
export interface ScriptWriter {
  /** An edge of a graph comes as an entity. So does a view, where there is no `view`. */
  readonly entity?: (job: ScriptJob, entity: Entity) => Written;
  readonly view?: (job: ScriptJob, view: View) => Written;
  readonly container?: (job: ScriptJob, chosen: ChosenContainer) => Written;
  readonly model?: (job: ScriptJob, containers: readonly ChosenContainer[]) => Written;
  /** Where there is this, files by entity are made with it: the container's own, and one for each entity and view. */
  readonly separated?: (job: ScriptJob, chosen: ChosenContainer) => SeparatedScripts | Promise<SeparatedScripts>;
  /** Of a delta model: what brings the old one up to date. Without this, it is written like any other model. */
  readonly alter?: (job: ScriptJob, delta: Delta) => Written;
  /** The model's definitions, where they make a document of their own. */
  readonly definitions?: (job: ScriptJob) => Written;
  /** In place of `entity` for a file that may be larger than memory: each portion is made when the last is written. */
  readonly portions?: (job: ScriptJob, entity: Entity) => AsyncIterable<string>;
  /** What is wrong with a script of this kind. */
  readonly validate?: (job: ScriptJob, script: string) => readonly ScriptMessage[] | Promise<readonly ScriptMessage[]>;
}

export interface ScriptJob {
  readonly target: TargetConfigs;
  /**
   * The whole model, to look things up in; it is what `prepareModel` made of it. Writers that comment find
   * `isActivated: false` on all that is off, also on what lies in a deactivated container. Others find none of that.
   */
  readonly model: Model;
  /** For files that hold pictures of the diagrams. */
  readonly layout?: ErdLayout | undefined;
  /** Opens the model wherever this application is, for files that lead back to it. */
  readonly modelLink?: string | undefined;
  readonly kind: ScriptKind;
  /** One of the kind's `options`, where it has any. */
  readonly format: ScriptFormat | undefined;
  readonly options: ScriptOptions;
  /** To be awaited for each entity and view of a container: it lets the window draw, and throws after a cancel. */
  readonly progress: (name: string) => Promise<void>;
  /** Where the script goes into a file: a definition of another one, with its link as it leads from there. */
  readonly seenFromFile?: ((definition: Definition) => Definition) | undefined;
  /** A sentence for the person about a script that runs, but may not do what they mean. */
  readonly warn?: ((warning: string) => void) | undefined;
  /** For `getSampleDocument`. Absent where no stranger's code can run. */
  readonly evaluateFakes?: EvaluateFakes | undefined;
  /** Runs a method of the target's plugin, in a process of its own. */
  readonly callPlugin: (method: string, data: unknown) => Promise<unknown>;
}

/** What a person chose. */
export interface ScriptOptions {
  /** "ui": for a panel. */
  readonly origin?: 'ui' | 'menu' | 'terminal';
  /** It runs as soon as it is written, and nobody reads it before. */
  readonly isAppliedByCommand?: boolean;
  /** The script that brings existing objects up to date, in place of the one that creates them. */
  readonly isUpdate?: boolean;
  /** The kind's switches by id: `minify`, `includeSamples`. A writer gets them all, as chosen or as usual. */
  readonly additionalOptions?: Readonly<Record<string, unknown>>;
  /** By keyword. A writer gets all that the kind has; what is ignored is gone from the model by then. */
  readonly scriptGenerationOptions?: Readonly<Record<string, GenerationChoice>>;
  readonly sortPrimaryKeysToTop?: boolean;
  /** For checking a script that refers to files beside the model's. */
  readonly modelDirectory?: string | undefined;

  /** Samples for each entity. One when left out. */
  readonly numberOfDocuments?: number;
  readonly fakerLocalization?: string;
  readonly jsonDataType?: 'json' | 'bson';

  readonly jsonSchemaType?: SchemaType;
  readonly definitionsRender?: DefinitionsRender;
  readonly schemaDraftVersion?: JsonSchemaDraft;
  readonly quotingType?: QuotingType;
}

/** A container with what was chosen in it, in the model's order. */
export interface ChosenContainer {
  /** Absent for what lies in none; that comes first. */
  readonly container?: Container;
  readonly entities: readonly Entity[];
  readonly views: readonly View[];
}

export type Written = Script | Promise<Script>;

/** Several parts are tabs in a panel, and follow each other in a file: the statements, then "Sample data". */
export type Script = string | readonly ScriptPart[];

export interface ScriptPart {
  readonly title?: string;
  readonly script: string;
  /** An entity's file is called so, and stands outside of its container's folder. */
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
  /** Where in the script. */
  readonly label?: string;
  readonly context?: string;
}
