import { useEffect, useLayoutEffect, useMemo, useRef, type RefObject } from 'react';
import { shallowEqual } from 'react-redux';
import { getTargetText } from '../../config/texts/getText.ts';
import type { AnyItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { getMark } from '../../modelling/checks/itemErrors.ts';
import { focusCentralPage } from '../frame/panes/paneFocus.tsx';
import { nameFieldFocused, soughtPropertyFocused } from '../store/selection.ts';
import { Icon, type IconName } from '../look/Icon.tsx';
import { LongName } from '../look/LongName.tsx';
import { Markup } from '../look/Markup.tsx';
import { useWindowDispatch, useWindowState, useWindowStore } from '../frame/hooks.tsx';
import { getTarget } from '../store/targets.ts';
import { findSharedDefinition, getHeading, getKindName, getShownName } from './itemNames.ts';
import { PaneContext } from './paneContext.tsx';
import { TabStrip } from '../frame/panes/TabStrip.tsx';
import { FaultDot } from './FaultMark.tsx';
import { Properties } from './Property.tsx';
import './properties.css';
import { propertiesTabShown } from './propertiesPane.ts';
import { describeShownItem, getLook, getShownDiagramId, type ShownItem } from './shownItem.ts';

/** The properties of what is selected. What there is to see and to change, the target's configuration says. */
export const PropertiesPane = () => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  const selected = useWindowState(({ selection }) => selection.selectedObject);
  const selectedCount = useWindowState(({ selection }) => selection.selectedObjects.length);
  const look = useWindowState(getLook, shallowEqual);
  const diagramId = useWindowState(getShownDiagramId);
  const activeTab = useWindowState(({ propertiesPane }) => propertiesPane.activeTab);
  const dispatch = useWindowDispatch();
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const isNameAsked = useWindowState(({ selection }) => selection.focusNameField ?? false);

  const shown = useMemo(
    () => describeShownItem({ target, model, selected, look, diagramId }),
    [target, model, selected, look, diagramId],
  );
  const names = useMemo(() => shown?.tabs.map(({ tabName }) => tabName) ?? [], [shown]);
  const body = useNameFocus({
    isAsked: isNameAsked,
    firstTab: names[0],
    isEntity: selected.category === 'collection' || selected.category === 'nestedCollection',
  });
  useSoughtProperty(body, shown?.tabs);
  useFocusWithItem(body);
  useFirstTabOfKind({ modelId: model.id, category: selected.category, firstTab: names[0] });
  if (!shown) return null;

  const { owner, tabs } = shown;
  const { category } = selected;
  const tab = (isNameAsked ? undefined : tabs.find(({ tabName }) => tabName === activeTab)) ?? tabs[0];
  const marked = tabs
    .filter(({ structure }) =>
      structure.some(({ fieldKeyword = '' }) => getMark(owner.values as AnyItem, category, fieldKeyword)),
    )
    .map(({ tabName }) => tabName);
  const icon = owner.values['type'] === 'rectangle' ? 'squareDashed' : icons[category];
  const name = getHeading(model, selected, owner.values as never, displayName);
  const kind = getKindName(target, category, owner.values);
  const definition = findSharedDefinition(model, selected.path);
  const fullKind = definition
    ? getTargetText(target, 'PROPERTIES_PANE___SHARED_KIND', {
        kind,
        definition: getShownName(definition, displayName),
        count: definition.definitionRefs?.length ?? 1,
      })
    : kind;
  return (
    <PaneContext value={{ ...shown, Properties }}>
      <header className="band">
        {icon && <Icon name={icon} />}
        <h2 className="name" title={name}>
          <LongName name={name || kind} />
        </h2>
        {name && (
          <span className="secondary kind" title={fullKind}>
            {fullKind}
          </span>
        )}
      </header>
      <div className="band properties-tabs">
        {tab && (
          <TabStrip
            names={names}
            shown={tab.tabName}
            marked={marked}
            mark={<FaultDot />}
            onShow={(name) => dispatch(propertiesTabShown(name))}
          />
        )}
      </div>
      <div ref={body} key={tab?.tabName} className="scroll properties" role="tabpanel">
        {selectedCount > 1 && (
          <p className="secondary hint">
            {getTargetText(target, 'PROPERTIES_PANE___ONE_OF_SEVERAL', { count: selectedCount, name: name || kind })}
          </p>
        )}
        {tab?.hintText && <Markup className="secondary hint" html={tab.hintText} />}
        {tab && tab.structure.length > 0 ? (
          <Properties owner={owner} descriptors={tab.structure} />
        ) : (
          <p className="secondary">{getTargetText(target, 'PROPERTIES_PANE___NO_PROPERTIES')}</p>
        )}
      </div>
    </PaneContext>
  );
};

/** Fields have no icon: their type says what they are. */
const icons: Readonly<Partial<Record<ItemCategory, IconName>>> = {
  model: 'layers',
  bucket: 'database',
  collection: 'table2',
  nestedCollection: 'table2',
  view: 'eye',
  relationship: 'spline',
  graphConnection: 'spline',
  decorativeSymbol: 'stickyNote',
  diagramView: 'workflow',
};

/** Enter and Escape end the name, and give the keyboard to the item that has it now: in the tree where it was added, or on the page. */
const typeName = (input: HTMLInputElement): void => {
  const tree = document.activeElement?.closest('[role="tree"]');
  input.focus();
  input.select();

  const stop = new AbortController();
  input.addEventListener('blur', () => stop.abort(), { signal: stop.signal });
  const goBack = (): void => {
    if (document.activeElement !== input) return;
    if (tree?.isConnected) tree.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true });
    if (document.activeElement === input) focusCentralPage();
  };
  // The input itself has taken the name by then. Later, the next key of a fast typist would be lost.
  const pressKey = ({ key, target }: KeyboardEvent) =>
    (key === 'Enter' || key === 'Escape') && target === input && goBack();
  addEventListener('keydown', pressKey, { signal: stop.signal });
};

/** The name of a new item can be typed at once. It stands on the first tab. */
const useNameFocus = ({ isAsked, firstTab, isEntity }: NameFocus) => {
  const dispatch = useWindowDispatch();
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isAsked || firstTab === undefined) return;
    const input = body.current?.querySelector<HTMLInputElement>('input.input:enabled');
    // An entity's name may be one of a list.
    const first = isEntity ? body.current?.querySelector('.input:enabled') : undefined;
    if (first instanceof HTMLSelectElement) first.focus();
    else if (input) typeName(input);
    dispatch(propertiesTabShown(firstTab));
    dispatch(nameFieldFocused());
  }, [isAsked, firstTab, isEntity, dispatch]);
  return body;
};

interface NameFocus {
  readonly isAsked: boolean;
  readonly firstTab: string | undefined;
  readonly isEntity: boolean;
}

/** Shows the tab of a property that the person has asked for, and gives it the focus. */
const useSoughtProperty = (body: RefObject<HTMLElement | null>, tabs: ShownItem['tabs'] = []): void => {
  const dispatch = useWindowDispatch();
  const sought = useWindowState(({ selection }) => selection.soughtProperty);
  const tab = tabs.find(({ structure }) => structure.some(({ fieldName }) => fieldName === sought))?.tabName;
  const shownTab = useWindowState(({ propertiesPane }) => propertiesPane.activeTab);
  useEffect(() => {
    if (sought === undefined || tab === undefined) return;
    if (tab !== shownTab) {
      dispatch(propertiesTabShown(tab));
      return;
    }
    const labels = body.current?.querySelectorAll('label') ?? [];
    [...labels].find(({ textContent }) => textContent === sought)?.control?.focus();
    dispatch(soughtPropertyFocused());
  }, [body, dispatch, sought, tab, shownTab]);
};

/**
 * An undo may select something else while the person is in an input. What they type next would become the text of that
 * item, so the focus goes to the page, where it is shown. A new item's name is asked for and gets the focus itself.
 */
const useFocusWithItem = (body: RefObject<HTMLElement | null>): void => {
  const { getState, subscribe } = useWindowStore();
  useEffect(() => {
    let last = getState().selection.selectedObject;
    return subscribe(() => {
      const { selectedObject, focusNameField } = getState().selection;
      const isOther = !isSamePath(last.path, selectedObject.path);
      last = selectedObject;
      const { activeElement: focused } = document;
      if (!isOther || focusNameField || !(focused instanceof HTMLElement) || !body.current?.contains(focused)) return;
      focused.blur();
      focusCentralPage();
    });
  }, [body, getState, subscribe]);
};

interface ShownKind {
  readonly modelId: string;
  readonly category: string;
  readonly firstTab: string | undefined;
}

/** Another kind of item begins on its first tab. A model that is opened comes with the tab that it was left on. */
const useFirstTabOfKind = ({ modelId, category, firstTab }: ShownKind): void => {
  const dispatch = useWindowDispatch();
  const last = useRef({ modelId, category });
  useLayoutEffect(() => {
    const isOtherKind = last.current.modelId === modelId && last.current.category !== category;
    last.current = { modelId, category };
    if (isOtherKind && firstTab) dispatch(propertiesTabShown(firstTab));
  }, [dispatch, modelId, category, firstTab]);
};
