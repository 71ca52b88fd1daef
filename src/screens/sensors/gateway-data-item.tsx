import './gateway-data-item.css';

interface WordsInputs {
  /** Words of 16 bits. */
  brovikModule: readonly number[] | undefined;
  signed?: boolean;
  /** The places of words that hold a fraction. */
  quaternionAdjustment?: readonly number[];
}

/** What 1 is in a word that holds a fraction. */
const whole = 2 ** 14;

/** What a module has said in one reading: three rows, column by column. */
export function GatewayDataItem({ brovikModule, signed = false, quaternionAdjustment = [] }: WordsInputs) {
  if (!brovikModule) return null;
  const said = (place: number) => {
    const word = brovikModule[place];
    if (word === undefined || !signed) return word;
    const value = word >= 32_768 ? word - 65_536 : word;
    return quaternionAdjustment.includes(place) ? (value / whole).toFixed(2) : value;
  };
  const rows = [brovikModule.length > 9 ? [0, 3, 6, 9] : [0, 3, 6], [1, 4, 7], [2, 5, 8]];
  return (
    <table className="module-words">
      <tbody>
        {rows.map((places) => (
          <tr key={places[0]}>
            {places.map((place) => (
              <td key={place}>{said(place)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
