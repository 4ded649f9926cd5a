/**
 * Draws a fixed set of emojis as line drawings, while the emoji itself stays in the markup as text
 * beside the hidden svg. The shapes that several drawings share are kept as path constants.
 */
const lock = 'M6 11h12v9H6zM8.5 11V8a3.5 3.5 0 0 1 7 0v3';
const eye =
  'M2.5 12S6 5.8 12 5.8 21.5 12 21.5 12 18 18.2 12 18.2 2.5 12 2.5 12zM12 9.2a2.8 2.8 0 1 0 0 5.6 2.8 2.8 0 0 0 0-5.6z';
const arrowRound = 'M19.5 12a7.5 7.5 0 1 1-2.2-5.3L19.5 9M19.5 4v5h-5';

/**
 * The keys form the type of the emoji prop, so a sign without a drawing does not compile. A path
 * may hold several strokes, each begun by M: the 🙈 is the eye plus one diagonal line.
 */
const drawings = {
  '🔒': lock,
  '🔐': `${lock}M12 14.5v2`,
  '🔓': 'M6 11h12v9H6zM8.5 11V8a3.5 3.5 0 0 1 6.6-1.6',
  '💳': 'M3 6h18v12.5H3zM3 10.2h18M6.5 14.8H11',
  '💾': 'M5 4.5h11l3 3v12H5zM8.5 4.5v4.5H15V4.5M8 19.5V13h8v6.5',
  '⚠️': 'M12 4 2.8 19.8h18.4zM12 10v4.6M12 17.1v.1',
  ℹ️: 'M12 3.5a8.5 8.5 0 1 0 0 17 8.5 8.5 0 0 0 0-17zM12 11v5.2M12 7.7v.1',
  '👁️': eye,
  '🙈': `${eye}M4.5 4.5l15 15`,
  '↻': arrowRound,
  '⟳': arrowRound,
};

/** An emoji of the texts, drawn in the text's colour: systems draw their own differently, or not at all. */
export function Sign({ emoji }: { emoji: keyof typeof drawings }) {
  return (
    <span className="sign">
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <path d={drawings[emoji]} />
      </svg>
      <span className="unseen">{emoji}</span>
    </span>
  );
}
