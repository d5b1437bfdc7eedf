import type { SchemaNode } from '../plugins/ddlFeUtils.ts';

type Values = Readonly<Record<string, unknown>>;

/** A column of the model, in words that all relational targets share. */
export interface ColumnDefinition extends Values {
  readonly name: string;
  readonly type: string;
}

/** The types and constraints of a target in dbt. */
export interface DbtProvider {
  readonly getDefaultType: (type: string) => string;
  readonly getTypesDescriptors: () => Values;
  readonly hasType: (type: string) => boolean;
  /** The type with its length, its precision and so on. */
  readonly decorateType: (column: { readonly type: string; readonly columnDefinition: ColumnDefinition }) => string;
  readonly getCompositeKeyConstraints: (table: { readonly jsonSchema: SchemaNode }) => readonly unknown[];
  readonly getColumnConstraints: (column: {
    readonly columnDefinition: ColumnDefinition;
    readonly jsonSchema: SchemaNode;
  }) => readonly unknown[];
}

/** A plugin may implement any part of it. */
export const createDbtProvider = (pluginDbtProvider: Partial<DbtProvider> = {}): DbtProvider => ({
  getDefaultType: (type) => pluginDbtProvider.getDefaultType?.(type) ?? type,
  getTypesDescriptors: () => pluginDbtProvider.getTypesDescriptors?.() ?? {},
  hasType: (type) => pluginDbtProvider.hasType?.(type) ?? false,
  decorateType: (column) => pluginDbtProvider.decorateType?.(column) ?? column.type,
  getCompositeKeyConstraints: (table) => pluginDbtProvider.getCompositeKeyConstraints?.(table) ?? [],
  getColumnConstraints: (column) => pluginDbtProvider.getColumnConstraints?.(column) ?? [],
});
