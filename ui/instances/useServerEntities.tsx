/*
 * Holds the state behind the entities dialog: the reading form, what the server has listed, and
 * the tree of check boxes built from that list. Requests to the server go through ask, which
 * handles failures and cancels in one place; results that change the listing go through show,
 * which updates list and tree together. Submitting first fetches the containers that were chosen
 * but not loaded, then answers the dialog with the form, the chosen containers and the completed
 * listing.
 */
import { useState } from 'react';
import { isCancellation } from '../../common/cancellation.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { ContainerListing, ListedSelection } from '../../formats/databases/service.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { getChosenEntities, withOtherNodes, type CheckNode } from '../frame/checkTree/checkTree.ts';
import { useCheckTree } from '../frame/checkTree/CheckTree.tsx';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { useWindowDispatch, useWindowStore, useWording } from '../frame/hooks.tsx';
import { reverseEngineeringOptions } from '../store/reverseEngineeringOptions.ts';
import { getTarget } from '../store/targets.ts';
import { getChosenContainers, listNodes, readNodeId, type Listed } from './entityTree.ts';
import { hasNextPage, listAtFirst, listContainer, listNextPage } from './listEntities.ts';
import type { EntitiesRequest } from './questions.ts';
import { waitForServer } from './readInstance.ts';
import { areCriteriaValid, type ReadingForm } from './ReadingOptions.tsx';

/** What a server has listed, and what is chosen of it. What it lists on demand is fetched when opened, or at the end. */
export const useServerEntities = ({ request, onAnswer }: DialogProps<EntitiesRequest, ListedSelection>) => {
  const { steps, getConnection } = request;
  const wording = useWording();
  const dispatch = useWindowDispatch();
  const { getState } = useWindowStore();
  // System collections follow the request and not the stored options, since its containers were
  // already listed with that setting.
  const [form, setForm] = useState<ReadingForm>(() => ({
    includeSystemCollection: request.listing.includeSystemCollection,
    includeEmptyCollection: reverseEngineeringOptions.get(getState()).includeEmptyCollection,
    queryCriteria: '{}',
    sortCriteria: '{}',
  }));
  const [listed, setListed] = useState<Listed>({
    containers: request.containers,
    versions: steps.includes('listVersions') ? new Map() : undefined,
  });
  const tree = useCheckTree(() => listNodes(listed));
  const listing = { ...request.listing, includeSystemCollection: form.includeSystemCollection };

  /**
   * The dialog outlives a failure, but not the session. Without a title, the failure is shown as one of the connection.
   */
  const ask = (work: (main: Peer) => Promise<unknown>, title?: string): void =>
    void dispatch(waitForServer((main) => work(main).then(() => true))).catch(async (error: unknown) => {
      // A cancel has ended the session, so the dialog closes without an answer and nothing is
      // imported.
      if (isCancellation(error)) return onAnswer();
      await dispatch(showSessionFailure({ title, ...toPlainError(error) }, getConnection(), { isConnecting: !title }));
    });
  const show = (changes: Partial<Listed>) => {
    // The variable listed keeps its old value until the next render, so list and tree are both
    // built from next.
    const next = { ...listed, ...changes };
    setListed(next);
    tree.setState(withOtherNodes(tree.state, listNodes(next)));
  };

  const load = ({ id }: CheckNode) => {
    const { container, entity } = readNodeId(id);
    const loadEntities = async (main: Peer) => {
      const loaded = await listContainer(main, listing, container);
      show({ containers: listed.containers.map((each) => (each.dbName === container ? loaded : each)) });
    };
    // An id without an entity stands for a container, whose entities are fetched. Otherwise the
    // versions of that one entity are.
    if (entity === undefined) return ask(loadEntities, getTargetText(wording, 'DATABASE_SESSION___ENTITIES_FAILED'));

    // Works on a copy, so the Map in the current state stays as it is; from undefined, an empty
    // one is made.
    const loadVersions = async (main: Peer) =>
      show({
        versions: new Map(listed.versions).set(id, await main.request('databases:listVersions', { container, entity })),
      });
    ask(loadVersions, getTargetText(wording, 'DATABASE_SESSION___VERSIONS_FAILED'));
  };

  const change = (changes: Partial<ReadingForm>) => {
    const { includeSystemCollection } = changes;
    if (includeSystemCollection === undefined) return setForm({ ...form, ...changes });
    // The form changes only after the new list has arrived, so a failure leaves the option in line
    // with what is shown. The listing still has the old value, hence the override.
    ask(async (main) => {
      show({ containers: await listAtFirst(main, steps, { ...listing, includeSystemCollection }) });
      setForm({ ...form, ...changes });
    });
  };

  const isReady = tree.state.checked.size > 0 && areCriteriaValid(getTarget(getState()), form);
  const submit = async (main: Peer) => {
    const containers = [];
    const wholes = new Map<string, ContainerListing>();
    // A container chosen before its content was loaded has loadChildren set: its entities and
    // views are fetched now, one container after the other. If shop is chosen unloaded and the
    // server has customers and orders in it, both end up in its entities.
    for (const { loadChildren, ...chosen } of getChosenContainers(listed, getChosenEntities(tree.state))) {
      const whole = loadChildren ? await listContainer(main, listing, chosen.name) : undefined;
      if (whole) wholes.set(chosen.name, whole);
      containers.push(whole ? { ...chosen, entities: whole.dbCollections ?? [], views: whole.views ?? [] } : chosen);
    }
    // What was just fetched replaces the unloaded containers in the answer, too; the others stay
    // as listed.
    const all = listed.containers.map((each) => wholes.get(each.dbName) ?? each);
    return onAnswer({ ...listing, ...form, containers, listed: all });
  };

  const loadMore = () =>
    ask(async (main) => show({ containers: await listNextPage(main, listing, listed.containers) }));

  return {
    tree: { ...tree, load },
    form,
    change,
    loadMore: hasNextPage(listed.containers) ? loadMore : undefined,
    isReady,
    submit: () => isReady && ask(submit, getTargetText(wording, 'DATABASE_SESSION___ENTITIES_FAILED')),
  };
};
