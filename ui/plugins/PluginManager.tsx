import { useCallback, useEffect, useState } from 'react';
import type { PluginsOverview } from '../../common/channels/plugins.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { Icon } from '../look/Icon.tsx';
import { useWindowDispatch, useWording } from '../frame/hooks.tsx';
import type { Thunk } from '../store/store.ts';
import { AvailablePlugins } from './AvailablePlugins.tsx';
import { InstalledPlugins } from './InstalledPlugins.tsx';
import {
  getOffer,
  getPluginsOverview,
  installPluginFromZip,
  watchDownload,
  type Offer,
  type PluginManagerTab,
} from './pluginManager.ts';
import './plugins.css';

/** What the tabs get: they show the lists, and hand back what a person wants done. */
export interface PluginTabProps {
  readonly overview: PluginsOverview;
  /** Absent until the registry has answered. */
  readonly offer: Offer | undefined;
  readonly filter: string;
  /** While one plugin is changed, the others wait. */
  readonly isBusy: boolean;
  readonly run: (operation: Thunk<Promise<void>>) => void;
}

export const PluginManager = ({ request, onAnswer }: DialogProps<{ readonly tab: PluginManagerTab }, void>) => {
  const wording = useWording();
  const [tab, setTab] = useState(request.tab);
  const [filter, setFilter] = useState('');
  const { overview, offer, status, setStatus, run } = usePlugins();
  const isBusy = status !== undefined;
  const Tab = tab === 'installed' ? InstalledPlugins : AvailablePlugins;

  const installFromZip = () => {
    const onStart = () => setStatus(getText(wording, 'MODAL_WINDOW___PLUGINS_INSTALLATION'));
    run(installPluginFromZip({ onStart }));
  };
  return (
    <Modal
      title={getText(wording, 'PLUGIN_MANAGER___TITLE')}
      width={640}
      onCancel={onAnswer}
      footer={
        <>
          <button type="button" className="button" disabled={isBusy || !overview?.canInstall} onClick={installFromZip}>
            {getText(wording, 'MODAL_WINDOW___INSTALL_FROM_ZIP_FILE')}
          </button>
          <span className="secondary name" role="status">
            {status}
          </span>
          <button type="button" className="button push" onClick={() => onAnswer()}>
            {getText(wording, 'MODAL_WINDOW___CLOSE')}
          </button>
        </>
      }
    >
      <div className="modal-body plugin-manager">
        <div className="modal-tools">
          <Tabs shown={tab} onShow={setTab} />
          <label className="input push">
            <Icon name="search" />
            <input
              data-autofocus
              placeholder={getText(wording, 'PLUGIN_MANAGER___FIND')}
              aria-label={getText(wording, 'PLUGIN_MANAGER___FIND')}
              value={filter}
              onChange={({ target }) => setFilter(target.value)}
            />
          </label>
        </div>
        <div className="scroll plugin-list" role="tabpanel">
          {overview && <Tab overview={overview} offer={offer} filter={filter} isBusy={isBusy} run={run} />}
        </div>
      </div>
    </Modal>
  );
};

const tabs = {
  installed: 'MODAL_WINDOW___PLUGIN_MANAGER_TAB_INSTALLED',
  available: 'MODAL_WINDOW___PLUGIN_MANAGER_TAB_AVAILABLE',
} as const;

const Tabs = ({
  shown,
  onShow,
}: {
  readonly shown: PluginManagerTab;
  readonly onShow: (tab: PluginManagerTab) => void;
}) => {
  const wording = useWording();
  const names = Object.keys(tabs) as readonly PluginManagerTab[];
  const showOther = () => onShow(names.find((name) => name !== shown) ?? shown);
  return (
    <div
      className="tabs"
      role="tablist"
      onKeyDown={({ key }) => (key === 'ArrowLeft' || key === 'ArrowRight') && showOther()}
    >
      {names.map((name) => (
        <button
          key={name}
          type="button"
          className="tab"
          role="tab"
          aria-selected={name === shown}
          onClick={() => onShow(name)}
        >
          {getText(wording, tabs[name])}
        </button>
      ))}
    </div>
  );
};

/** The lists as they are on disk and in the registry, and what is being done to them. */
const usePlugins = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const [overview, setOverview] = useState<PluginsOverview>();
  const [offer, setOffer] = useState<Offer>();
  const [status, setStatus] = useState<string>();

  const refresh = useCallback(async () => {
    // The registry may be slow: what is installed doesn't wait for it.
    void dispatch(getOffer).then(setOffer);
    setOverview(await dispatch(getPluginsOverview));
  }, [dispatch]);
  useEffect(() => void refresh(), [refresh]);
  useEffect(
    () =>
      dispatch(
        watchDownload(({ received, total }) => {
          const size = [received, total]
            .flatMap((bytes) => (bytes === undefined ? [] : toMegabytes(bytes)))
            .join(' / ');
          setStatus(getText(wording, 'MODAL_WINDOW___PLUGIN_IS_DOWNLOADING', { size: `${size} MB` }));
        }),
      ),
    [dispatch, wording],
  );

  const run = async (operation: Thunk<Promise<void>>) => {
    setStatus('');
    try {
      await dispatch(operation);
      await refresh();
    } finally {
      setStatus(undefined);
    }
  };
  return { overview, offer, status, setStatus, run: (operation: Thunk<Promise<void>>) => void run(operation) };
};

const toMegabytes = (bytes: number): string => (bytes / 1_000_000).toFixed(1);
