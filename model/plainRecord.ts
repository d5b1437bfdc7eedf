/**
 * A type with the members of an interface. Unlike an interface, it can be passed where any record is wanted, so items
 * need no index signature, under which a misspelt property would compile.
 */
export type PlainRecord<Members> = { [Key in keyof Members]: Members[Key] };
