const QUOTA_MESSAGE =
  /monthly AI allowance|used this month['’]s Pelliwick AI quota|quota\s+(?:(?:is|has been)\s+)?(?:used up|exceeded|reached)/i

/** Whether the sentence says that the month's allowance is gone: nothing else of a failure reaches the page. */
export function isQuotaMessage(sentence: string): boolean {
  return QUOTA_MESSAGE.test(sentence)
}
