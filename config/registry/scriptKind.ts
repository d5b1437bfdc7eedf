/** A kind of script or document that models of a target can be written as. Plugins define theirs in `config.json`. */
export interface ScriptKind {
  readonly name: string;
  readonly extension?: string;
  /** The name of such files in the dialog for saving. */
  readonly filterName?: string;
  /** The language for syntax highlighting. When left out, the extension determines it. */
  readonly mode?: string;
  /** The levels for which a script, and so a file, can be written. When left out, only entities. */
  readonly feLevelSelector?: Readonly<Partial<Record<ScriptLevel, boolean>>>;
  /** Whether each entity and view of a container gets a file beside the container's own. */
  readonly separateBucket?: boolean;
  /** False if views can't be written. */
  readonly views?: boolean;
  /** Its formats. The first is the default. */
  readonly options?: readonly ScriptFormat[];
  readonly additionalOptions?: readonly AdditionalOption[];
  /** Whether there is also a script that updates an existing object, beside the one that creates it. */
  readonly hasUpdateScript?: boolean;
  /** Whether its writer turns deactivated items into comments. Other writers don't get such items. */
  readonly commentsDeactivated?: boolean;
  /** Whether several samples for each entity can be requested, with the option for samples. */
  readonly generateSamplesInBulk?: boolean;
  readonly numberOfDocumentsOptions?: {
    readonly value?: number;
    readonly minValue?: number;
    readonly maxValue?: number;
  };
  readonly scriptGenerationOptions?: readonly GenerationOption[];
  /** The dialect of DDL in which the application itself writes it. */
  readonly ddlType?: string;
  /** Whether its scripts can be applied to a server. */
  readonly applyScriptToInstance?: boolean;
  /** Whether its scripts can be validated. */
  readonly validation?: boolean;
  /** The second view beside the script in the model's panel. */
  readonly splitView?: SplitView;
  /** Whether a plugin's code gets the content of definitions instead of references. */
  readonly resolvedDefinitions?: boolean;
  /** Whether a plugin's code needs no sample documents. */
  readonly skipJSONDataGeneration?: boolean;
}

interface SplitView {
  /** Whether the script describes an API, so that the view shows its documentation. */
  readonly swaggerUIView?: boolean;
  readonly openedByDefault?: boolean;
  /** If it isn't an API: the view is a second script, written with these switches on. */
  readonly byAdditionalOptions?: readonly string[];
}

export type ScriptLevel = 'model' | 'container' | 'entity';

export interface ScriptFormat {
  readonly keyword: string;
  readonly name?: string;
  readonly mode?: string;
  readonly fileExtensions?: readonly { readonly value: string; readonly label: string }[];
  /** "ddl" if the application writes it, in the dialect `ddlType`, and not the plugin. */
  readonly type?: string;
  readonly ddlType?: string;
  /** Whether the application writes it, with the writer for the format's keyword. */
  readonly isNativeTarget?: boolean;
  readonly cliOnly?: boolean;
  /** False if this format can't be applied to a server, unlike the others. */
  readonly applyScriptToInstance?: boolean;
  /** For a registry, the kind of schemas, if it can't be told from the script. */
  readonly confluentSchemaType?: string;
  readonly azureSchemaType?: string;
  readonly pulsarSchemaType?: string;
  /** Matches the requests to a registry: the path in its first group, the body in its second. */
  readonly targetScriptRegexp?: string;
  /** An expression that is tried before `targetScriptRegexp`. */
  readonly defaultTargetScriptRegexp?: string;
}

/** A switch. `value` is its initial state. */
export interface AdditionalOption {
  readonly id: string;
  readonly name: string;
  readonly value: unknown;
  /** False for levels on which it has no effect. */
  readonly level?: Readonly<Partial<Record<ScriptLevel, boolean>>>;
  /** Whether it allows the script of a delta model to delete objects. It has no effect on other models. */
  readonly isDropInStatements?: boolean;
  /** Only for the application's own: whether it is asked for each diagram view, whose id then follows the option's. */
  readonly isForEachView?: boolean;
}

/** A kind of content that can be written in another place of a script, or left out. */
export interface GenerationOption {
  /** "primaryKeys", "columnComments", … */
  readonly keyword: string;
  readonly label?: string;
  /** The possible choices in the database. The first is the default. */
  readonly values?: readonly GenerationChoice[];
  /** The properties with the content, if the target has other names for them. */
  readonly properties?: GenerationProperties;
}

/** Whether the content is in the statement that creates the table, in a separate one, or left out. */
export type GenerationChoice = 'inline' | 'separate' | 'ignore';

export type GenerationProperties = Readonly<
  Partial<Record<'container' | 'entity' | 'view' | 'field', readonly string[]>>
>;
