import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';

/**
 * The values of a connection form, one for each input. They include passwords, so they are only in the encrypted store
 * and in requests, and never in a model, an undo step or an error.
 */
export interface ConnectionInfo {
  readonly id?: string;
  readonly name?: string;
  /** The link of its target. */
  readonly target?: string;
  readonly connectionType?: string;
  /** Nothing for a database. */
  readonly connectionSourceType?: string;
  readonly host?: string;
  readonly port?: string | number;
  readonly hosts?: readonly HostAndPort[];
  /** Whether it can be selected, but not connected. */
  readonly disabled?: boolean;
  readonly [inputKeyword: string]: unknown;
}

export interface HostAndPort {
  readonly host: string;
  readonly port: string | number;
}

/** A connection form as data, in the same form for built-in targets and for plugins. */
export type ConnectionTemplate = readonly ConnectionTab[];

interface ConnectionTab {
  readonly tab?: string;
  /** The title if there is no `tab`. */
  readonly lowerTab?: string;
  readonly structure: readonly ConnectionInput[];
}

export interface ConnectionInput {
  readonly inputType: InputType;
  readonly inputLabel?: string;
  /** The key of the value in the connection. */
  readonly inputKeyword?: string;
  readonly inputPlaceholder?: string;
  readonly inputTooltip?: string;
  /** A text below the input. */
  readonly description?: string;
  /** A text behind the input, such as a unit. */
  readonly suffix?: string;
  readonly helpUrl?: string;
  readonly defaultValue?: unknown;
  readonly options?: readonly InputOption[];
  readonly validation?: InputRule | readonly InputRule[];
  /** The condition for showing the input. */
  readonly dependency?: DependencyCondition;
  /** Whether the input is disabled: always, or while a condition holds. */
  readonly disabled?: boolean | DependencyCondition;
  /** Extensions of files, without the dot. */
  readonly extensions?: readonly string[];
  readonly openType?: 'openFile' | 'openDirectory';
  /** The inputs of a group, or of the small dialog behind a button. */
  readonly inputs?: readonly ConnectionInput[];
}

export const inputTypes = [
  'text',
  'numeric',
  'password',
  'select',
  'radio',
  'checkbox',
  'label',
  'file',
  'certificateFile',
  /** A list of hosts with their ports. */
  'hosts',
  /** A text that fills other inputs, and isn't stored itself. */
  'connectionString',
  'customButton',
  'group',
] as const;
export type InputType = (typeof inputTypes)[number];

export interface InputOption {
  readonly value: string | number | boolean;
  readonly label?: string;
  /** The label of a radio button. */
  readonly name?: string;
  readonly disabled?: boolean;
  /** The option is left out if this applies to the computer's `platform` and `arch`. */
  readonly dependency?: DependencyCondition;
}

export interface InputRule {
  readonly regex?: string;
  /** The message behind the input's label: "is missing". */
  readonly message?: string;
}
