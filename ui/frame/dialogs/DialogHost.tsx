import { useWindowState } from '../hooks.tsx';
import { findDialogView } from './dialogViews.tsx';

/** Shows the dialogs that operations wait for. */
export const DialogHost = () => {
  const open = useWindowState(({ dialogs }) => dialogs);
  return open.map(({ id, name, request, answer }) => {
    const View = findDialogView(name);
    return <View key={id} request={request} onAnswer={answer} />;
  });
};
