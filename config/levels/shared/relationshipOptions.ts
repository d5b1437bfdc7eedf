/**
 * Lists the cardinalities and types for relationships as plain strings.
 */
export const cardinalities: readonly string[] = ['1', 'n', '0..1', '0..n', '1..n'];

export const relationshipTypes: readonly string[] = ['Foreign Key', 'Foreign Master'];
