/** What was found in a mail stands above its text on a card. */
export const cardClass = 'rounded-[20px] border-[0.5px] border-line bg-panel p-4'
