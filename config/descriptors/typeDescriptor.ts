type Values = Readonly<Record<string, unknown>>;

/** A type as every database would understand it: a format, a size in bytes, "floating", "varying". */
export interface NeutralType extends Values {
  readonly capacity?: number;
  readonly mode?: string;
  readonly format?: string;
}

/** What a neutral type is called in one target. */
export interface TypeDescriptor extends NeutralType {
  readonly schema: Values;
  readonly defaultValues?: Values;
}
