import type { InputKind, PropertyDescriptor } from './propertyDescriptor.ts';

/** The properties of one level (model, container, entity, view), tab by tab. */
export type LevelConfig = readonly ConfigTab[];

export interface ConfigTab {
  readonly tabName: string;
  readonly structure: readonly PropertyDescriptor[];
  /** Whether every target has this tab, such as the lineage tab. */
  readonly system?: boolean;
  /** `false` leaves the tab out of generated documentation. */
  readonly documentation?: boolean;
  /** Only on a container's first tab. The level's getter turns them into descriptors. */
  readonly containerLevelKeys?: readonly ContainerLevelKey[];
  readonly hintText?: string;
  readonly isUndeclaredCustomPropertiesTab?: boolean;
  readonly customTab?: boolean;
}

/** A key that all entities of a container share, such as a partition key. */
export interface ContainerLevelKey {
  readonly labelName: string;
  readonly fieldName: string;
  /** The full name, for places without a heading, such as a workbook. */
  readonly fieldNameFull?: string;
  readonly typeNameFull?: string;
  /** The container has the key's name under this and "Name", and its type under this and "Type". */
  readonly fieldKeyword: string;
  readonly fieldType: InputKind;
  readonly typeName: string;
  readonly typeOptions: readonly string[];
  readonly disabledFieldOption?: boolean;
  readonly fieldPrimaryKey?: boolean;
  /** Whether it is an ordinary field of the documents. Other keys may stand outside of them. */
  readonly isInDocuments?: boolean;
  /** The key's name in a new container. */
  readonly defaultName?: string;
  /** A template for its values in samples: "&entityName::&random[8]". */
  readonly sampleGen?: string;
}
