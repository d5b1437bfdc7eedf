/*
 * Carries a request for a document, and the part of the window's state it needs, over to another
 * process and back into a usable form. Packing turns sets into arrays and targets into their
 * serialized form, and unpacking reverses both. A change to one function needs its counterpart in
 * the other.
 */
import type { StartRecord } from '../../common/channels/windows.ts';
import { mapValues } from '../../common/records.ts';
import { deserializeTarget, serializeTarget } from '../../config/registry/serializeTarget.ts';
import type { DocumentationSelection } from '../../formats/documentation/request.ts';
import { omit } from '../../model/objects.ts';
import type { WindowState } from '../store/state.ts';
import { getPolyglotTarget, getTarget } from '../store/targets.ts';
import type { DocumentWork } from './channels.ts';
import type { DocumentRequest } from './writeDocument.ts';

/** What another process needs to write the document as this window would. */
export const packWork = (
  { selection, ...request }: DocumentRequest,
  state: WindowState,
  start: StartRecord,
): DocumentWork => ({
  request,
  selection: mapValues({ ...selection }, (chosen) => (typeof chosen === 'boolean' ? chosen : [...chosen])),
  start: { ...start, settings: {} },
  state: {
    mainModel: state.mainModel,
    layout: state.layout,
    options: state.options,
    targetOptions: state.targetOptions,
    // The saved document is another whole model.
    openFile: omit(state.openFile, ['saved', 'backup']),
  },
  targets: [getPolyglotTarget(state), getTarget(state)].map(serializeTarget),
});

/**
 * Targets become a map by their link again, so if the polyglot and the current target are the
 * same, one entry remains. The start record isn't returned here and has to be read from the work
 * itself.
 */
export const unpackWork = ({
  request,
  selection,
  state,
  targets,
}: DocumentWork): { readonly request: DocumentRequest; readonly state: Partial<WindowState> } => ({
  request: {
    ...request,
    selection: mapValues(selection, (chosen) =>
      typeof chosen === 'boolean' ? chosen : new Set(chosen),
    ) as unknown as DocumentationSelection,
  },
  state: { ...state, targets: new Map(targets.map((target) => [target.target.link, deserializeTarget(target)])) },
});
