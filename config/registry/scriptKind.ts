/** One kind of script or document that models of a target can be written as. A plugin's stands in its `config.json`. */
export interface ScriptKind {
  readonly name: string;
  readonly extension?: string;
  /** What the dialog that saves it calls such files. */
  readonly filterName?: string;
  /** How an editor colours it. Left out, the extension tells. */
  readonly mode?: string;
  /** What a script can be made of, and so a file. Left out: of an entity. */
  readonly feLevelSelector?: Readonly<Partial<Record<ScriptLevel, boolean>>>;
  /** Of a container, each entity and view gets a file beside the container's own. */
  readonly separateBucket?: boolean;
  /** False where views can't be written. */
  readonly views?: boolean;
  /** Its formats. The first is the usual one. */
  readonly options?: readonly ScriptFormat[];
  readonly additionalOptions?: readonly AdditionalOption[];
  /** Beside the script that creates an object there is one that brings an existing one up to date. */
  readonly hasUpdateScript?: boolean;
  /** Its writer turns deactivated items into comments. Otherwise it never gets to see them. */
  readonly commentsDeactivated?: boolean;
  /** With the option for samples, a person may ask for more than one an entity. */
  readonly generateSamplesInBulk?: boolean;
  readonly numberOfDocumentsOptions?: {
    readonly value?: number;
    readonly minValue?: number;
    readonly maxValue?: number;
  };
  readonly scriptGenerationOptions?: readonly GenerationOption[];
  /** The dialect of DDL that the application itself writes for it. */
  readonly ddlType?: string;
  /** Its scripts can be carried out on a server. */
  readonly applyScriptToInstance?: boolean;
  /** Its scripts can be checked. */
  readonly validation?: boolean;
  /** The model's panel can show a second view beside the script. */
  readonly splitView?: SplitView;
  /** A plugin's code gets the content of definitions in place of references. */
  readonly resolvedDefinitions?: boolean;
  /** A plugin's code needs no sample documents. */
  readonly skipJSONDataGeneration?: boolean;
}

interface SplitView {
  /** The script describes an API, and the view is its documentation. */
  readonly swaggerUIView?: boolean;
  readonly openedByDefault?: boolean;
  /** Without an API viewer: the view is a second script, written with these switches on. */
  readonly byAdditionalOptions?: readonly string[];
}

export type ScriptLevel = 'model' | 'container' | 'entity';

export interface ScriptFormat {
  readonly keyword: string;
  readonly name?: string;
  readonly mode?: string;
  readonly fileExtensions?: readonly { readonly value: string; readonly label: string }[];
  /** "ddl": the application writes it, in the dialect `ddlType`, and not the plugin. */
  readonly type?: string;
  readonly ddlType?: string;
  /** The application writes it, with the writer that has the format's keyword. */
  readonly isNativeTarget?: boolean;
  readonly cliOnly?: boolean;
  /** False where it is no script for a server, though the other formats are. */
  readonly applyScriptToInstance?: boolean;
  /** For a registry, the kind of the schemas, where the script doesn't tell. */
  readonly confluentSchemaType?: string;
  readonly azureSchemaType?: string;
  readonly pulsarSchemaType?: string;
  /** Finds the requests to a registry: the path in its first group, the body in its second. */
  readonly targetScriptRegexp?: string;
  /** Is tried before that one. */
  readonly defaultTargetScriptRegexp?: string;
}

/** A switch. `value` is how it stands at first. */
export interface AdditionalOption {
  readonly id: string;
  readonly name: string;
  readonly value: unknown;
  /** The levels at which it means nothing say false. */
  readonly level?: Readonly<Partial<Record<ScriptLevel, boolean>>>;
  /** Lets the script of a delta model delete things. Other models have no use for it. */
  readonly isDropInStatements?: boolean;
}

/** A kind of content that a person may move in a script, or leave out of it. */
export interface GenerationOption {
  /** "primaryKeys", "columnComments", … */
  readonly keyword: string;
  readonly label?: string;
  /** What the database allows. The first is the usual one. */
  readonly values?: readonly GenerationChoice[];
  /** The properties that hold the content, where the target has other names for them than the usual ones. */
  readonly properties?: GenerationProperties;
}

/** In the statement that creates the table, in one of its own, or nowhere. */
export type GenerationChoice = 'inline' | 'separate' | 'ignore';

export type GenerationProperties = Readonly<
  Partial<Record<'container' | 'entity' | 'view' | 'field', readonly string[]>>
>;
