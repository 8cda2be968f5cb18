import { setTimeout as pause } from 'node:timers/promises'
import { type AiServiceServer, type ServiceUser, startAiService } from '../servers/ai-service.ts'
import { answerAllTasks, type Opinions } from '../servers/all-tasks.ts'
import { refusal } from '../servers/model.ts'
import type { Mood } from './ai-turns.ts'

const DAWDLE_MS = 1500
const TOPICS = 5

/** Mail belongs to a topic by the last digit of its number. */
export function isAbout(subject: string, topic: string): boolean {
  const number = /Number (\d+)/.exec(subject)?.[1]
  return topic === `Topic ${Number(number) % TOPICS}`
}

/** The AI service with one user, and with good and bad moments. */
export class MoodyService {
  readonly server: AiServiceServer
  readonly user: ServiceUser
  /** Whether an installation may still be keeping its distance because it was told to. */
  hasLimited = false
  private mood: Mood = 'work'
  private discoveries = 0

  static async start(email: string): Promise<MoodyService> {
    return new MoodyService(await startAiService(), email)
  }

  private constructor(server: AiServiceServer, email: string) {
    this.server = server
    this.user = server.addUser(email, { plan: 'pro' })
    const opinions: Opinions = {
      // Each discovery gives the same ids another meaning, so a label that outlives one shows.
      topics: () => [++this.discoveries, this.discoveries + 1].map((number) => `Topic ${number % TOPICS}`),
      isAbout,
      reply: (subject) => (/[05]$/.test(subject) ? undefined : 'Gladly.'),
      todo: (subject) => (/[37]$/.test(subject) ? subject : undefined)
    }
    server.model.answer = async (call) =>
      (await this.trouble()) ?? (call.body.stream ? 'It says hello [m1].' : answerAllTasks(opinions, call))
    // The work is done by then: the installation can't know that it was.
    server.sync.intercept = async (answer) => (await this.trouble()) ?? answer
  }

  /** Holds until the next one. */
  turn(mood: Mood): string {
    const { quota } = this.user
    this.mood = mood
    this.hasLimited ||= mood === 'limit the rate'
    quota.used = mood === 'use up the quota' ? quota.limit : 0
    if (mood === 'end the sessions') this.server.sessions.clear()
    return `the AI service will ${mood}`
  }

  private async trouble(): Promise<Response | undefined> {
    switch (this.mood) {
      case 'dawdle':
        return pause(DAWDLE_MS, undefined)
      case 'fail':
        return refusal(500)
      case 'lose its answers':
        return new Response('{"items":[', { headers: { 'Content-Type': 'application/json' } })
      case 'limit the rate':
        return refusal(429, { code: 'rate_limited' })
      default:
        return undefined
    }
  }
}
