import SettingsIcon from '@mui/icons-material/Settings';
import IconButton from '@mui/material/IconButton';
import { Children, isValidElement, type ReactElement, type ReactNode, useState } from 'react';
import { Card } from '../../../ui/kit/card';
import { Empty } from '../../../ui/kit/states';
import { LayoutSettings } from '../layout-settings';
import { placeOf } from '../saved-layout';
import {
  changeContentOrder,
  changeContentVisibility,
  copySettingsToContent,
  inOrder,
  loadSettingsFromLocalStorage,
  type PaneContentRecord,
  saveSettingsToLocalStorage,
} from './pane-state';
import './panes.css';

interface ContentInputs {
  /** Always the same: by it the block is found in what a coach has arranged. */
  id: string;
  title: string;
  /** Before the title. */
  icon?: ReactNode;
  /** Until a coach shows it. */
  hidden?: boolean;
  /** A table, which is a card of its own with that title. */
  isTable?: boolean;
  children: ReactNode;
}

/** One block of a pane. */
export const CustomizablePaneContent = ({ id, title, icon, isTable, children }: ContentInputs) =>
  isTable ? (
    <div id={id} className="pane__table">
      {children}
    </div>
  ) : (
    <Card
      id={id}
      title={
        <>
          {icon} {title}
        </>
      }
    >
      {children}
    </Card>
  );

interface PaneInputs {
  /** Names what the coach arranges: it is kept on the device, for each coach and team. */
  saveKey: string;
  children: ReactNode;
}

/** Blocks that a coach orders and hides. */
export function CustomizablePane({ saveKey, children }: PaneInputs) {
  const blocks = Children.toArray(children).map(asContent);
  const [place] = useState(() => placeOf(saveKey, 'cp.cfg'));
  const [content, setContent] = useState(
    () => (place && loadSettingsFromLocalStorage(place)) ?? blocks.map(({ props }, order) => entryOf(props, order)),
  );
  const [settings, setSettings] = useState<readonly PaneContentRecord[]>();
  const save = (changed: readonly PaneContentRecord[]) => {
    const arranged = copySettingsToContent(content, changed);
    setContent(arranged);
    setSettings(undefined);
    if (place) saveSettingsToLocalStorage(arranged, place);
  };

  const entries = new Map(content.map((entry) => [entry.id, entry]));
  // Blocks that came later than what was saved stand behind the others.
  const shown = inOrder(
    blocks.map((block) => ({ block, ...(entries.get(block.props.id) ?? entryOf(block.props, content.length)) })),
  ).filter(({ visible }) => visible);
  return (
    <div className="pane">
      <IconButton
        className="pane__settings"
        aria-label="Settings"
        title="Settings"
        onClick={() => setSettings(inOrder(content))}
      >
        <SettingsIcon />
      </IconButton>
      {content.some(({ visible }) => visible) ? shown.map(({ block }) => block) : <Empty>All Content Hidden</Empty>}
      {settings && (
        <LayoutSettings
          of="content"
          entries={settings.map(({ id, title, visible }) => ({ id, label: title, visible }))}
          changeVisibility={(id, visible) => setSettings(changeContentVisibility(settings, id, visible))}
          move={(index, by) => setSettings(changeContentOrder(settings, index, by))}
          save={() => save(settings)}
          cancel={() => setSettings(undefined)}
        />
      )}
    </div>
  );
}

const entryOf = ({ id, title, hidden = false }: ContentInputs, order: number): PaneContentRecord => ({
  id,
  title,
  visible: !hidden,
  order,
});

function asContent(child: ReactNode): ReactElement<ContentInputs> {
  if (isValidElement<ContentInputs>(child) && child.type === CustomizablePaneContent) return child;
  const kind = isValidElement(child) ? child.type : child;
  throw new Error(
    `Cannot use ${kind} as child of CustomizablePane. Only CustomizablePaneContent items are allowed as children of CustomizablePane!`,
  );
}
