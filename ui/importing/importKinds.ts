import { checkIfOneOfFeaturesEnabled, isReverseEngineeringOff } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ImportFormat } from '../../formats/importing/formats.ts';
import type { FileFilter } from '../frame/dialogs/files/chooseFiles.ts';

/** The kinds of imports, by the names that the features of targets have for them. */
export type KindName =
  | 'ddl'
  | 'jsonDocument'
  | 'jsonSchema'
  | 'xsd'
  | 'relmig'
  | 'mongoose'
  | 'n1ql'
  | 'powerDesigner'
  | 'mermaid'
  | 'excel';

/** A kind of file as a person knows it: one entry of the menu, and what its dialog offers. */
export interface ImportKind {
  readonly menuText: TextKey;
  readonly title: TextKey;
  readonly filter: FileFilter;
  /** A file of YAML is read as such, whatever stands here. */
  readonly format: ImportFormat;
  readonly takesOneFile?: true;
  readonly switches?: Readonly<Partial<Record<'normalization' | 'ndjson' | 'combine' | 'distribution', TextKey>>>;
  /** What is read may become definitions of the model, or go into a container of the person's choice. */
  readonly hasDestination?: true;
  /** The file says what the model's own objects are to be, so nothing is made of them afterwards. */
  readonly editsModel?: true;
  /**
   * The file describes a database that may be migrated, which needs lineage: that is a checkbox, or a question at the
   * end.
   */
  readonly lineage?: 'offered' | 'asked';
  readonly notice?: TextKey;
  /** The text may also be copied, or lie in a repository: this is the title of the dialog that finds it there. */
  readonly openFrom?: TextKey;
  /** The only target that it makes sense for. */
  readonly target?: string;
}

export const importKinds: Readonly<Record<KindName, ImportKind>> = {
  ddl: {
    menuText: 'MAIN_MENU___DDL_FILE',
    title: 'MODAL_WINDOW___DDL_TITLE',
    filter: { name: 'SQL', extensions: ['sql', 'ddl', 'hql', 'txt'] },
    format: 'ddl',
    hasDestination: true,
    lineage: 'offered',
  },
  jsonDocument: {
    menuText: 'MAIN_MENU___REVERSE_JSON_DOCUMENT',
    title: 'IMPORT___DOCUMENTS_TITLE',
    filter: { name: 'JSON, YAML', extensions: ['json', 'ndjson', 'jsonl', 'yaml', 'yml'] },
    format: 'json',
    switches: {
      normalization: 'MODAL_WINDOW___NORMALIZE_COMPLEX_PROPERTIES',
      ndjson: 'MODAL_WINDOW___NDJSON',
      combine: 'MODAL_WINDOW___COMBINE_SCHEMAS',
    },
    hasDestination: true,
  },
  jsonSchema: {
    menuText: 'MAIN_MENU___REVERSE_JSON_SCHEMA',
    title: 'MODAL_WINDOW__RE_JSON_YAML_SCHEMA',
    filter: { name: 'JSON, YAML', extensions: ['json', 'yaml', 'yml'] },
    format: 'json',
    switches: { normalization: 'MODAL_WINDOW___NORMALIZE_COMPLEX_PROPERTIES' },
    hasDestination: true,
  },
  xsd: {
    menuText: 'MAIN_MENU___XSD_FILE',
    title: 'IMPORT___XSD_TITLE',
    filter: { name: 'XSD', extensions: ['xsd'] },
    format: 'xsd',
    switches: { normalization: 'MODAL_WINDOW___NORMALIZE_COMPLEX_XSD_TYPES' },
    hasDestination: true,
  },
  relmig: {
    menuText: 'MAIN_MENU___REVERSE_RELMIG_FILE',
    title: 'MODAL_WINDOW___REVERSE_ENGINEERING_RE_FROM_RELMIG_TITLE',
    filter: { name: 'Relational Migrator', extensions: ['relmig', 'json'] },
    format: 'relmig',
    lineage: 'asked',
  },
  powerDesigner: {
    menuText: 'MAIN_MENU___POWER_DESIGNER_FILE',
    title: 'MODAL_WINDOW___REVERSE_ENGINEERING_RE_FROM_POWER_DESIGNER_TITLE',
    filter: { name: 'PowerDesigner', extensions: ['cdm', 'ldm', 'pdm'] },
    format: 'powerDesigner',
  },
  mermaid: {
    menuText: 'MAIN_MENU___MERMAID_DIAGRAM',
    title: 'MODAL_WINDOW___REVERSE_ENGINEERING_RE_FROM_MERMAID_TITLE',
    filter: { name: 'Mermaid', extensions: ['mmd', 'mermaid', 'txt'] },
    format: 'mermaid',
    openFrom: 'DATA_SOURCE_MANAGER__MODAL_HEADER_TITLE_OPEN_MERMAID_DIAGRAM',
  },
  excel: {
    menuText: 'MAIN_MENU___EXCEL_TEMPLATE',
    title: 'MODAL_WINDOW___REVERSE_ENGINEERING_RE_FROM_EXCEL_TITLE',
    filter: { name: 'Excel', extensions: ['xlsx'] },
    format: 'excel',
    switches: { distribution: 'MODAL_WINDOW___AUTOMATIC_ORTHOGONAL_DISTRIBUTION' },
    takesOneFile: true,
    editsModel: true,
  },
  mongoose: {
    menuText: 'MAIN_MENU___REVERSE_MONGOOSE_SCHEMA',
    title: 'IMPORT___MONGOOSE_TITLE',
    filter: { name: 'JavaScript', extensions: ['js', 'cjs', 'mjs'] },
    format: 'mongoose',
    notice: 'IMPORT___MONGOOSE_NOTICE',
    target: 'MONGODB',
  },
  n1ql: {
    menuText: 'MAIN_MENU___REVERSE_N1QL',
    title: 'READING___N1QL_TITLE',
    filter: { name: 'N1QL', extensions: ['n1ql', 'sql'] },
    format: 'n1ql',
    target: 'COUCHBASE',
  },
};

export const kindNames = Object.keys(importKinds) as readonly KindName[];

export const canImport = (target: TargetConfigs, kind: KindName): boolean =>
  !isReverseEngineeringOff(target) &&
  checkIfOneOfFeaturesEnabled(target, `enableReverseEngineering.${kind}`) &&
  [undefined, target.target.link].includes(importKinds[kind].target);

export const getFormat = (kind: KindName, path: string): ImportFormat => {
  const { format } = importKinds[kind];
  return format === 'json' && /\.ya?ml$/i.test(path) ? 'yaml' : format;
};
