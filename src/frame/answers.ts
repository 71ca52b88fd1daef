/**
 * What the server answers to a screen that can't do without it. A refused call returns `undefined`, and counts as a failure
 * like one that breaks. The reason stands in the console.
 */
export async function answerOf<T>(call: Promise<T>): Promise<NonNullable<T>> {
  const answer = await call.catch((error) => console.error(error));
  if (answer === undefined || answer === null) throw new Error('Error');
  return answer;
}
