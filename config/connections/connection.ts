import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';

/**
 * What a person has filled into a connection form: one key for each input. It holds passwords, so it lives in the
 * encrypted store and in requests only, and never enters a model, an undo step or an error.
 */
export interface ConnectionInfo {
  readonly id?: string;
  readonly name?: string;
  /** The link of the target that it belongs to. */
  readonly target?: string;
  readonly connectionType?: string;
  /** A database has none. */
  readonly connectionSourceType?: string;
  readonly host?: string;
  readonly port?: string | number;
  readonly hosts?: readonly HostAndPort[];
  /** It can be selected, but not connected. */
  readonly disabled?: boolean;
  readonly [inputKeyword: string]: unknown;
}

export interface HostAndPort {
  readonly host: string;
  readonly port: string | number;
}

/** A connection form as data, in the same words for built-in targets and for plugins. */
export type ConnectionTemplate = readonly ConnectionTab[];

interface ConnectionTab {
  readonly tab?: string;
  /** The title, where there is no `tab`. */
  readonly lowerTab?: string;
  readonly structure: readonly ConnectionInput[];
}

export interface ConnectionInput {
  readonly inputType: InputType;
  readonly inputLabel?: string;
  /** The key of the connection that it edits. */
  readonly inputKeyword?: string;
  readonly inputPlaceholder?: string;
  readonly inputTooltip?: string;
  /** Stands below the input. */
  readonly description?: string;
  /** Stands behind it: a unit. */
  readonly suffix?: string;
  readonly helpUrl?: string;
  readonly defaultValue?: unknown;
  readonly options?: readonly InputOption[];
  readonly validation?: InputRule | readonly InputRule[];
  /** When it is shown. */
  readonly dependency?: DependencyCondition;
  /** Always, or while the condition holds. */
  readonly disabled?: boolean | DependencyCondition;
  /** Of files, without the dot. */
  readonly extensions?: readonly string[];
  readonly openType?: 'openFile' | 'openDirectory';
  /** Of a group, and of the small dialog behind a button. */
  readonly inputs?: readonly ConnectionInput[];
}

export type InputType =
  | 'text'
  | 'numeric'
  | 'password'
  | 'select'
  | 'radio'
  | 'checkbox'
  | 'label'
  | 'file'
  | 'certificateFile'
  /** A list of hosts with their ports. */
  | 'hosts'
  /** Its text is taken apart, and fills other inputs. It isn't kept. */
  | 'connectionString'
  | 'customButton'
  | 'group';

export interface InputOption {
  readonly value: string | number | boolean;
  readonly label?: string;
  /** The label of a radio button. */
  readonly name?: string;
  readonly disabled?: boolean;
  /** Where it holds for the machine's `platform` and `arch`, the option is left out. */
  readonly dependency?: DependencyCondition;
}

export interface InputRule {
  readonly regex?: string;
  /** Follows the input's label: "is missing". */
  readonly message?: string;
}
