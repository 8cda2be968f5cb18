import type { DigestRequest, DigestResult } from '../../../bridge/ai.ts'
import { categorize } from '../../../shared/categorize.ts'
import { guessLanguage } from '../text/language.ts'
import { leadSentences } from '../text/lead-sentences.ts'
import { readDigestMail } from './digest-mail.ts'

const UNSUBSCRIBE_WORDS =
  /\b(?:unsubscribe|opt[ -]?out|abmelden|abbestellen|d[ée]sabonner|desuscribir(?:se)?|darse de baja)\b|退订|取消订阅|退訂|取消訂閱|配信停止|구독 ?취소|수신 ?거부|abonelikten|listeden ç[ıi]k|отписаться|відписатися|διαγραφή|wypisz|hủy đăng ký|ยกเลิกการ(?:รับ|สมัคร)/i

/** What stands in for a summary while no AI can run: the mail's own first sentences. */
export function heuristicDigest({ mail }: DigestRequest): DigestResult {
  const { text, links, facts } = readDigestMail(mail)
  const sentences = leadSentences(text)
  const unsubscribe = links.find(({ label }) => UNSUBSCRIBE_WORDS.test(label))
  return {
    insight: {
      mailId: mail.id,
      summary: sentences.length > 0 ? sentences : [mail.subject.trim() || '(No content)'],
      links: unsubscribe ? [{ label: 'Unsubscribe', url: unsubscribe.url }] : [],
      language: guessLanguage(text || mail.subject),
      isSpam: false,
      category: categorize(facts),
      labels: [],
      generatedAt: Date.now(),
      source: 'heuristic'
    },
    todos: []
  }
}
