/*
 * Tests a connection from within a dialog, which stays open meanwhile.
 */
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { testConnection, type ListRole } from './chooseConnection.ts';

interface TestButtonProps {
  readonly role: ListRole;
  readonly connection: ConnectionInfo | undefined;
  /** Asked at each press. */
  readonly isComplete?: () => boolean;
}

/**
 * The list of connections passes no `isComplete`, so its test starts at once. The form passes its
 * own check, and a press then shows the faults instead of testing.
 */
export const TestButton = ({ role, connection, isComplete = () => true }: TestButtonProps) => {
  const dispatch = useWindowDispatch();
  // Without a connection the button is disabled but not refused, so the tooltip appears only where
  // the role rules out a test.
  const isRefused = connection !== undefined && !role.canTest(connection);
  return (
    <button
      type="button"
      className="button"
      disabled={!connection || connection.disabled || isRefused}
      title={isRefused ? getText('TOOLTIPS___TEST_CONNECTION_NOT_AVAILABLE_MFA') : undefined}
      onClick={() => connection && isComplete() && void dispatch(testConnection(role, connection))}
    >
      {getText('CONNECTIONS___TEST')}
    </button>
  );
};
