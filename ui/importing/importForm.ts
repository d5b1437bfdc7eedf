/*
 * Holds the state of the import dialog and reduces it to what the import is asked to do. The form
 * keeps whatever was chosen, even if a later choice makes it meaningless; the request takes over
 * just what fits the kind, the destination and the number of files.
 */
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Destination } from '../../formats/reading/reader.ts';
import { omit, pick } from '../../model/objects.ts';
import { getFormat, importKinds, type KindName } from './importKinds.ts';
import type { ImportRequest } from './runImport.ts';

/** What stands in the dialog of an import. */
export interface ImportForm {
  readonly paths: readonly string[];
  /** Where the original of a copied file is, by the copy's path. */
  readonly origins: Readonly<Record<string, string>>;
  /** Empty: the scripts tell it themselves. */
  readonly dialect: string;
  readonly destination: Destination;
  /**
   * Trimmed on the way to the request, where a blank name becomes undefined.
   */
  readonly container: string;
  readonly normalization: boolean;
  readonly ndjson: boolean;
  readonly combine: boolean;
  /** New boxes are arranged by their relationships. */
  readonly distribution: boolean;
  readonly enablesLineage: boolean;
  readonly steps: readonly string[];
}

export const getEmptyForm = (target: TargetConfigs): ImportForm => ({
  paths: [],
  origins: {},
  dialect: '',
  destination: 'entity',
  container: '',
  normalization: isNormalizedByDefault(target),
  ndjson: false,
  combine: false,
  distribution: false,
  enablesLineage: false,
  steps: [],
});

export const isNormalizedByDefault = (target: TargetConfigs): boolean =>
  checkFeature(target, 'enableComplexTypesNormalization');

/** Whether a switch has a meaning with the rest of the form. */
export const isSwitchOpen = ({ destination, paths }: ImportForm, name: string): boolean =>
  (name !== 'normalization' || destination === 'entity') && (name !== 'combine' || paths.length > 1);

export const toRequest = (kind: KindName, form: ImportForm): ImportRequest => {
  const { paths, dialect, destination, container, enablesLineage, steps } = form;
  // For a jsonDocument with one path this gives normalization and ndjson: combine is offered but
  // needs two files.
  const switches = Object.keys(importKinds[kind].switches ?? {}).filter((name) => isSwitchOpen(form, name));

  // Distribution stands beside the options, not among them, hence its removal from the picked
  // switches below. Container and steps are sent for entities alone, as definitions go into no
  // container.
  return {
    ...(switches.includes('distribution') && { distribution: form.distribution }),
    files: paths.map((path) => {
      // Files that aren't copies have no entry here, and their request has no origin key.
      const origin = form.origins[path];
      return { path, format: getFormat(kind, path), ...(origin !== undefined && { origin }) };
    }),
    options: {
      destination,
      ...(kind === 'ddl' && dialect && { dialect }),
      ...(kind === 'jsonSchema' && { isSchema: true }),
      ...omit(pick(form, switches), ['distribution']),
    },
    ...(destination === 'entity' && { container: container.trim() || undefined, steps }),
    ...(enablesLineage && { isLineageEnabled: true }),
  };
};
