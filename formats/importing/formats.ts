import type { TextKey } from '../../config/texts/getText.ts';
import type { SourceKind } from '../../modelling/lineage/sourceKinds.ts';

/** "json" and "yaml" files hold documents or a schema, which their readers find out. */
export type ImportFormat =
  | 'ddl'
  | 'json'
  | 'yaml'
  | 'xsd'
  | 'mongoose'
  | 'relmig'
  | 'n1ql'
  | 'mermaid'
  | 'powerDesigner'
  | 'excel'
  | 'plugin';

/** Servers have no reader of files. */
export type SourceFormat = ImportFormat | 'instance' | 'dictionary';

export interface FormatFacts {
  readonly failureTitle: TextKey;
  /** The title of a message about several files that failed. */
  readonly failuresTitle?: TextKey;
  readonly sourceKind: SourceKind;
  /** The kind of source if the file turns out to be a schema. */
  readonly schemaSourceKind?: SourceKind;
  /**
   * What a container is named after if the file names none. When left out, it gets the name of any new container. With
   * 'none', entities stay outside of containers, as in the file.
   */
  readonly containerAfter?: 'file' | 'entity' | 'none';
  /** Whether its objects join the others if the model has only one container, since the file knows of none. */
  readonly joinsOnlyContainer?: true;
  /** Whether a model without a name takes that of the file. */
  readonly namesModel?: true;
  /** Whether the source is a database, or was written for one: it lists all columns of a table, with their sizes. */
  readonly isOfDatabase?: true;
  /**
   * Whether files may refer to the model. Readers of other formats don't get the model, which may be many megabytes.
   */
  readonly looksAtModel?: true;
}

/** The facts about each format that are needed without loading its reader. */
export const formats: Readonly<Record<SourceFormat, FormatFacts>> = {
  instance: {
    failureTitle: 'MODAL_WINDOW___ERROR_DURING_REVERSE_ENGINEERING_FROM_INSTANCE',
    sourceKind: 'instance',
    isOfDatabase: true,
  },
  dictionary: {
    failureTitle: 'MODAL_WINDOW___FAILED_RE_SCHEMA_FROM_DATA_DICTIONARY',
    sourceKind: 'instance',
    containerAfter: 'none',
  },
  excel: { failureTitle: 'MODAL_WINDOW___ERROR_READING_EXCEL_FILE', sourceKind: 'excel' },
  plugin: { failureTitle: 'MODAL_WINDOW___ERROR', sourceKind: 'targetFile', containerAfter: 'file' },
  ddl: {
    failureTitle: 'MODAL_WINDOW___ERROR_READING_DDL_FILE',
    sourceKind: 'ddl',
    isOfDatabase: true,
    namesModel: true,
    looksAtModel: true,
  },
  json: {
    failureTitle: 'MODAL_WINDOW___ERROR_READING_JSON_DATA_SIN',
    failuresTitle: 'MODAL_WINDOW___ERROR_READING_JSON_DATA_PLU',
    sourceKind: 'jsonDocument',
    schemaSourceKind: 'jsonSchema',
    looksAtModel: true,
    containerAfter: 'entity',
    joinsOnlyContainer: true,
  },
  yaml: {
    failureTitle: 'MODAL_WINDOW___ERROR_READING_YAML_DATA_SIN',
    failuresTitle: 'MODAL_WINDOW___ERROR_READING_YAML_DATA_PLU',
    sourceKind: 'yamlDocument',
    schemaSourceKind: 'yamlSchema',
    looksAtModel: true,
    containerAfter: 'entity',
    joinsOnlyContainer: true,
  },
  xsd: { failureTitle: 'MODAL_WINDOW___ERROR_READING_XSD_FILE', sourceKind: 'xsd', containerAfter: 'file' },
  mongoose: {
    failureTitle: 'MODAL_WINDOW___ERROR_READING_MONGOOSE_SCHEMA',
    sourceKind: 'targetFile',
    looksAtModel: true,
    joinsOnlyContainer: true,
  },
  n1ql: { failureTitle: 'READING___N1QL_FAILURE', sourceKind: 'targetFile', looksAtModel: true },
  mermaid: {
    failureTitle: 'MERMAID__RE_FAILED_ERROR',
    sourceKind: 'mermaid',
    containerAfter: 'none',
    namesModel: true,
  },
  powerDesigner: {
    failureTitle: 'MODAL_WINDOW___ERROR_REVERSE_ENGINEERING_FROM_POWER_DESIGNER_TITLE',
    sourceKind: 'powerDesigner',
    isOfDatabase: true,
    containerAfter: 'none',
  },
  relmig: { failureTitle: 'MODAL_WINDOW___ERROR_READING_RELMIG_FILE', sourceKind: 'relmig' },
};
