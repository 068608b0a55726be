// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/club.ts`: measures how long it takes to open a club with 300
// members and 60 army lists, on a processor that is 4 times slower. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import { archiveRoster } from '../../src/w40k/lists/archive'
import { benchmarkPageActions, storedList, timeTap } from './taps'

const army = storedList((units) => units.slice(0, 20))
/**
 * One archived list is enough, because the same JSON is stored for all 60 armies of the club.
 */
const archived = archiveRoster({ ...army, edition: '11e' } as never, 2000)

const shown = (text: string) => `count(//*[text()="${text}"]) > 0`

void benchmarkPageActions(
  army,
  (page) => page.getByRole('button', { name: /^Dice Dojo/ }),
  async ({ page, note }) => {
    // Marks the click with the time stamp of its event, not the time at which the listener runs,
    // so a busy main thread does not shift the start. Capturing on the window puts it ahead of the
    // handlers on the elements.
    await page.evaluate(() =>
      window.addEventListener('click', ({ timeStamp }) => performance.mark('tap', { startTime: timeStamp }), {
        capture: true,
      }),
    )
    const whole = await timeTap(page, shown('MEMBERS 300'), page.getByRole('button', { name: /^Dice Dojo/ }))
    // The time from the tap to the end of the last response. Both values count from the page's
    // time origin and can be subtracted. If the whole takes 900 ms and the last response ends
    // after 600 ms, 300 ms are noted for the page itself.
    const data = await page.evaluate(() => {
      const ends = performance
        .getEntriesByType('resource')
        .map((entry) => (entry as PerformanceResourceTiming).responseEnd)
      return Math.max(...ends) - performance.getEntriesByName('tap').at(-1)!.startTime
    })
    note('the page, after its data', whole - data)
    // Each tab is tapped twice: once to time when it becomes selected, and once to time when its
    // rows appear. Going back to ABOUT in between makes the second tap a real change of tab.
    const tab = async (name: string, done: string) => {
      await page.waitForTimeout(1500)
      const chosen = `count(//*[@role="tab" and @aria-selected="true"]//*[text()="${name}"]) > 0`
      note(`${name}: the tab answers`, await timeTap(page, chosen, page.getByRole('tab', { name })))
      await page.waitForTimeout(1000)
      await page.getByRole('tab', { name: 'ABOUT' }).click()
      await page.waitForTimeout(1000)
      note(`${name}: its rows`, await timeTap(page, done, page.getByRole('tab', { name })))
    }
    await tab('MEMBERS 300', shown('Member 003'))
    await tab('ARMIES 60', shown('Army 2'))
  },
  {
    path: '/community?tab=clubs',
    fill: async ({ db }) => {
      // The order of the inserts matters: the profiles, the club and its members select from these
      // users, and the lists select from the club.
      await db.query(`insert into auth.users (id, email)
        select gen_random_uuid(), 'member_' || n || '@example.com' from generate_series(1, 300) n`)
      await db.query(`insert into public.profiles (id, username, display_name)
        select id, split_part(email, '@', 1), 'Member ' || lpad(regexp_replace(email, '\\D', '', 'g'), 3, '0') from auth.users`)
      // The @ after the 1 keeps out member_10 and the like, so one of the inserted users creates
      // one club.
      await db.query(`insert into public.clubs (handle, name, kind, join_policy, join_code, created_by)
        select 'dojo', 'Dice Dojo', 'club', 'open', 'DOJOAA', id from auth.users where email like 'member_1@%'`)
      await db.query(`insert into public.club_members (club_id, user_id)
        select c.id, u.id from public.clubs c, auth.users u on conflict do nothing`)
      await db.query(
        `insert into public.club_rosters (club_id, added_by, name, faction_id, points, list)
        select id, created_by, 'Army ' || n, 'space-marines', 2000, $1 from public.clubs, generate_series(1, 60) n`,
        [JSON.stringify(archived)],
      )
    },
  },
)
