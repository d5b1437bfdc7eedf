type Values = Readonly<Record<string, unknown>>;

/** A type in words that apply to all databases: a format, a size in bytes, "floating", "varying". */
export interface NeutralType extends Values {
  readonly capacity?: number;
  readonly mode?: string;
  readonly format?: string;
}

/** The type of a target that matches a neutral one. */
export interface TypeDescriptor extends NeutralType {
  readonly schema: Values;
  readonly defaultValues?: Values;
}
