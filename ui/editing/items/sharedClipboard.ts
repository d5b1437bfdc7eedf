/*
 * Connects the clipboard in a window's store with the one that other instances share through the
 * main process. A store subscription sends local copies out, reduced to what a paste needs, and a
 * listener puts arriving copies into the store. Both sides keep the last clipboard seen in one
 * variable, which stops a received copy from being sent out again.
 */
import type {} from '../../../common/channels/clipboard.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { omit } from '../../../model/objects.ts';
import { withoutBoxes } from '../../../modelling/edits/withoutObjects.ts';
import { withNested } from '../../../modelling/entities/membership.ts';
import { findAllReferences } from '../../../modelling/references/allReferences.ts';
import type { Host } from '../../host/host.ts';
import type { WindowStore } from '../../store/store.ts';
import { describeCopy, itemsCopied, type CopiedItems } from './clipboard.ts';

/** Lets what is copied in this instance be pasted in others, and the other way round. The last copy counts. */
export const shareClipboard = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  const { main, start } = host;
  const id = getNewGuid();
  const logFailure = (error: unknown) =>
    main.push('log:write', { kind: 'error', title: 'Sharing the clipboard', data: toPlainError(error) });

  // What the clipboard holds at the start counts as seen, so it is not shared until something new
  // is copied.
  let known = store.getState().clipboard;
  store.subscribe(() => {
    const { clipboard } = store.getState();
    // The subscriber runs on other state changes too; comparing identity keeps those from sending
    // the same copy again.
    if (clipboard === known) return;
    known = clipboard;
    const { model, layout } = clipboard;
    if (!model || !layout) return;
    host.systemClipboard?.write(describeCopy(clipboard));
    // The checks above narrow the local names, not the clipboard's own properties, so both are put
    // in again.
    const content = withoutUncopied({ ...clipboard, model, layout });
    main.request('clipboard:share', { id, version: start.version, content }).catch(logFailure);
  });

  main.listen('clipboard:changed', (copy) => {
    // An instance skips its own copies, and those of a different version, whose content may have
    // another shape.
    if (copy.id === id || copy.version !== start.version) return;
    const copied = copy.content as CopiedItems;
    // Has to come before the dispatch, because the subscriber runs during it and would take the
    // copy for a local one.
    known = copied;
    store.dispatch(itemsCopied(copied));
  });
  main.request('clipboard:follow').catch(logFailure);
};

/**
 * From a large model, only what a paste can ask for has to travel: the copied objects, what they show, all definitions.
 */
const withoutUncopied = (copied: CopiedItems): CopiedItems => {
  const { model, layout, items } = copied;
  const { collections = [], views = [], relationships = [], graphConnections = [] } = model;
  const chosen = new Set(items.map(({ path: [id = ''] }) => id));
  // A chosen bucket brings its content: with 'sales' chosen, a collection whose bucketId is
  // 'sales' counts as an owner too.
  const owners = [...collections, ...views].filter(({ id, bucketId = '' }) => chosen.has(id) || chosen.has(bucketId));
  const shown = owners.flatMap((owner) =>
    findAllReferences(owner).flatMap(({ reference }) => reference.refIdPath?.[0] ?? []),
  );
  const kept = withNested(model, [...chosen, ...owners.map(({ id }) => id), ...shown]);

  // A relationship travels if it was kept itself or its child collection was. A kept parent alone
  // does not bring it.
  const ofKept = relationships.filter(({ id, childCollection = '' }) => kept.has(id) || kept.has(childCollection));
  const keptIds = new Set([...kept, ...ofKept.map(({ id }) => id)]);
  const isKept = ({ id }: { readonly id: Id }): boolean => keptIds.has(id);
  // Relationships are left out here, as these ids serve to take boxes out of the layout.
  const gone = [...collections, ...views, ...graphConnections].filter((item) => !isKept(item)).map(({ id }) => id);

  return {
    ...omit(copied, ['cut']),
    model: {
      ...model,
      collections: collections.filter(isKept),
      views: views.filter(isKept),
      graphConnections: graphConnections.filter(isKept),
      relationships: ofKept,
    },
    layout: withoutBoxes(layout, new Set(gone)),
  };
};
