/**
 * Draws the app's title and its tabs, and reports a click to the parent, which owns the selected
 * tab. The keys of this table are the tab ids, the source of the Tab type and the order on screen,
 * so a new entry here also becomes a button.
 */
const tabs = { dashboard: 'Dashboard', card: 'Karte', settings: 'Verbindungen' };
export type Tab = keyof typeof tabs;

interface Props {
  tab: Tab;
  hasCard: boolean;
  onSelect: (tab: Tab) => void;
}

export function Header({ tab, hasCard, onSelect }: Props) {
  // Object.keys is typed as string[], hence the cast. Without a card, only the card's own tab
  // drops out.
  const shown = (Object.keys(tabs) as Tab[]).filter((id) => id !== 'card' || hasCard);
  return (
    <header className="header">
      <div className="header-row">
        <div className="brand">
          <svg viewBox="0 0 24 24" aria-hidden="true">
            <path d="M3.5 6.5h17M12 6.5v13M7 11v8.5M17 15v4.5" />
          </svg>
          <h1>Tallora</h1> <span>by Orvendale</span>
        </div>
        <nav className="tabs" aria-label="Bereiche">
          {shown.map((id) => (
            <button
              key={id}
              type="button"
              aria-current={id === tab ? 'page' : undefined}
              onClick={() => onSelect(id)}
            >
              {tabs[id]}
            </button>
          ))}
        </nav>
      </div>
    </header>
  );
}
